import { log } from "#bridge/page/client.ts";

log.error("print", "printing is not available in this build yet");
