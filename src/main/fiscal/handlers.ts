import type { ImsClient } from "#main/fiscal/ims-client.ts";
import type { HandlersOf } from "#main/ipc/handler.ts";

export const fiscalHandlers = (ims: ImsClient): HandlersOf<"fbr"> => ({
  "fbr:health": async () => ({ healthy: await ims.imsHealth() }),
  "fbr:post": ({ payload }) => ims.imsPost(payload),
});
