import { log } from "#bridge/page/client.ts";

/** Imported before everything else, so that nothing fails unseen. */
addEventListener("error", ({ message, filename, lineno }) => {
  log.error("renderer", "uncaught error", { message, source: `${filename}:${lineno}` });
});

addEventListener("unhandledrejection", ({ reason }) => {
  log.error("renderer", "unhandled promise rejection", { reason: String(reason) });
});
