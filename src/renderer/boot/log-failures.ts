import { log } from "#bridge/page/client.ts";

/** Import this first, so that errors in the other modules are logged too. */
addEventListener("error", ({ message, filename, lineno }) => {
  log.error("renderer", "uncaught error", { message, source: `${filename}:${lineno}` });
});

addEventListener("unhandledrejection", ({ reason }) => {
  log.error("renderer", "unhandled promise rejection", { reason: String(reason) });
});
