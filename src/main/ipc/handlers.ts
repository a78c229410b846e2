import { join } from "node:path";
import { isDriveFull, missingForUpgrade } from "#main/backup/full-drive.ts";
import { backupHandlers } from "#main/backup/handlers.ts";
import { DATABASE } from "#main/backup/snapshots.ts";
import { tappeRecordRoute } from "#main/couriers/couriers.ts";
import { fiscalHandlers } from "#main/fiscal/handlers.ts";
import type { Handlers } from "#main/ipc/handler.ts";
import { logDirectory, logFilePath } from "#main/log/logger.ts";
import { printHandlers } from "#main/print/handlers.ts";
import type { HostServices } from "#main/services.ts";
import type { Shell } from "#main/shell/shell.ts";
import { appError } from "#shared/errors.ts";
import { messageOf } from "#shared/utils/unknown-values.ts";

/** One handler for every request. They are thin: each hands the accepted request to the service that does the work. */
export function createHandlers(shell: Shell, services: HostServices): Handlers {
  const { terminal, numbers, session, pairing, sync, couriers, updates, libraries, fileExport, backups } = services;
  return {
    "app:get-info": () => {
      // Every page begins with this request, so an open transfer belongs to the page before it.
      backups.abandonTransfers();
      return {
        version: shell.app.version,
        platform: process.platform,
        shellVersion: shell.platform.version,
        isPackaged: shell.app.isPackaged,
        logPath: logFilePath(),
        ...backups.snapshots.restoreOutcome(),
      };
    },
    "app:open-logs": async () => {
      try {
        await shell.openFolder(logDirectory());
      } catch (error) {
        throw appError("INTERNAL_ERROR", `The log folder could not be opened: ${messageOf(error)}`);
      }
    },
    "app:is-disk-full": () => isDriveFull(shell.app.folder("sessionData")),
    "app:missing-for-upgrade": ({ share }) => missingForUpgrade(join(shell.app.folder("sessionData"), DATABASE), share),
    "app:hold-quit": ({ held }) => services.pageHold.set(held),
    "app:answer-quit": ({ mayQuit }) => services.quitQuestion.answer(mayQuit),

    "terminal:get-info": () => terminal.readInfo(),
    "terminal:confirm-time": ({ at }) => terminal.confirmTime(Date.parse(at)),
    "terminal:set-delivery-offset": ({ days }) => terminal.setPromisedDeliveryOffset(days),
    "terminal:reserve-number": ({ counter, deviceCode, floor }) =>
      numbers.reserveIssuedNumber(counter, deviceCode, floor),

    "library:get": () => libraries.imageLibraryFolders(),
    "library:choose": ({ library }, { window }) => libraries.chooseImageLibraryFolder(library, window),
    "library:clear": ({ library }) => libraries.clearImageLibraryFolder(library),
    "library:codes": ({ library }) => libraries.listImageLibraryCodes(library),

    // The secrets in the pairing response are not sent to the page.
    "device:pair": async ({ code }) => {
      const { deviceCode, storeId, countryCode } = await pairing.redeemPairingCode(code);
      // The page holds the previous pairing's data until it reloads, and must not push that under the new pairing.
      sync.stopSync();
      await session.signOut();
      return { deviceCode, storeId, countryCode };
    },

    "auth:sign-in": (request) => session.signIn(request),
    "auth:sign-out": () => session.signOut(),
    "auth:get-session": () => session.readSession(),
    "auth:confirm-session": (request) => session.confirmSession(request?.user),
    "auth:set-active-store": ({ storeId }) => session.setActiveStore(storeId),
    "auth:change-password": async (request) => ({ passwordHash: await session.changeOwnPassword(request) }),
    "auth:password-changed": () => session.clearMustChangePassword(),
    "auth:verify-approver": async ({ password, passwordHash }) => ({
      ok: await session.verifyApprover(password, passwordHash),
    }),
    "auth:hash-password": async ({ password }) => ({ passwordHash: await session.hashPasswordForStorage(password) }),
    "auth:dev-hash-password": async ({ password }) => ({
      passwordHash: await session.hashPasswordForBootstrap(password),
    }),

    "sync:start": () => sync.startSync(),
    "sync:stop": () => sync.stopSync(),
    "sync:pull": (request) => sync.syncPull(request),
    "sync:push": (request) => sync.syncPush(request),
    "sync:probe": () => sync.syncProbe(),

    "update:check": () => updates.checkForUpdate(),
    "update:install": () => updates.installUpdate(),
    "update:get-status": () => updates.currentUpdateStatus(),

    ...backupHandlers(backups, services.relaunchTerminal),

    ...printHandlers(services.printing, services.printerSettings),

    "print-request:list-pending": () => couriers.listPendingPrintRequests(),
    "print-request:list-claimed": () => couriers.listClaimedPrintRequests(),
    "print-request:list-pending-tags": () => couriers.listPendingProductTagsRequests(),
    "print-request:list-claimed-tags": () => couriers.listClaimedProductTagsRequests(),
    "print-request:claim": ({ id }) => couriers.claimPrintRequest(id),
    "print-request:finish": (request) => couriers.finishPrintRequest(request),
    "stock:elsewhere": (request) => couriers.fetchStockElsewhere(request),
    "alerts:list": ({ userId }) => couriers.fetchTillAlerts(userId),
    "alerts:count": ({ userId }) => couriers.fetchTillAlertCount(userId),
    "alerts:history": (request) => couriers.fetchTillAlertHistory(request),
    "alerts:seen": ({ userId }) => couriers.postTillAlertsSeen(userId),
    "alerts:act": (request) => couriers.postTillAlertAction(request),
    "returns:create": (body) => couriers.postReturn(body),
    "returns:by-order": ({ orderId }) => couriers.fetchReturnsByOrder(orderId),
    "returns:goods-sales": ({ variantId }) => couriers.fetchGoodsSales(variantId),
    "unlinked-refunds:create": (body) => couriers.postUnlinkedRefund(body),
    "unlinked-refunds:day": ({ businessDate }) => couriers.fetchUnlinkedRefundDay(businessDate),

    ...fiscalHandlers(services.ims),

    "tappe:create-set": (body) => couriers.postTappe("sets", body),
    "tappe:update-set": ({ id, body }) => couriers.postTappe(tappeRecordRoute("sets", id, "update"), body),
    "tappe:set-default": ({ id, body }) => couriers.postTappe(tappeRecordRoute("sets", id, "set-default"), body),
    "tappe:retire-set": ({ id, body }) => couriers.postTappe(tappeRecordRoute("sets", id, "deactivate"), body),
    "tappe:restore-set": ({ id, body }) => couriers.postTappe(tappeRecordRoute("sets", id, "reactivate"), body),
    "tappe:update-tile": ({ id, body }) => couriers.postTappe(tappeRecordRoute("tiles", id, "update"), body),
    "tappe:retire-tile": ({ id, body }) => couriers.postTappe(tappeRecordRoute("tiles", id, "deactivate"), body),
    "tappe:restore-tile": ({ id, body }) => couriers.postTappe(tappeRecordRoute("tiles", id, "reactivate"), body),
    "tappe:import-tiles": (body) => couriers.postTappe("tiles/import", body),

    "export:save-file": (request, { window }) => fileExport.saveGeneratedFile(request, window),
  };
}
