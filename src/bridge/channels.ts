/**
 * Every message that can pass between a page and the host. Both ends read these lists: what is not on them does not
 * leave the page, and the host has exactly one handler and one request schema for each request.
 * Keep this file free of imports: it is part of the small script that runs in every page before the page's own.
 */

/** The name of the one object that the host adds to a page. */
export const BRIDGE_KEY = "korvanest";

/** Requests, in the order in which the host registers them. */
export const INVOKE_CHANNELS = [
  "app:get-info",
  "app:open-logs",
  "terminal:get-info",
  "library:get",
  "library:choose",
  "library:clear",
  "library:codes",
  "device:pair",
  "auth:sign-in",
  "auth:sign-out",
  "auth:get-session",
  "auth:confirm-session",
  "auth:set-active-store",
  "auth:change-password",
  "auth:password-changed",
  "auth:verify-approver",
  "auth:hash-password",
  "auth:dev-hash-password",
  "sync:start",
  "sync:stop",
  "sync:pull",
  "sync:push",
  "sync:probe",
  "update:check",
  "update:install",
  "update:get-status",
  "backup:get-state",
  "backup:choose-folder",
  "backup:choose-file",
  "backup:set-passphrase",
  "backup:write",
  "backup:inspect",
  "backup:read",
  "backup:validate",
  "backup:delete",
  "backup:set-schedule",
  "backup:set-retention",
  "backup:run-retention",
  "backup:restore-snapshot",
  "backup:delete-snapshot",
  "backup:reload",
  "print:document",
  "print:payload",
  "print:ready",
  "print:now",
  "print:close",
  "print:printers",
  "print:get-routing",
  "print:set-routing",
  "print:set-halted",
  "terminal:set-delivery-offset",
  "terminal:reserve-number",
  "print-request:list-pending",
  "print-request:list-claimed",
  "print-request:list-pending-tags",
  "print-request:list-claimed-tags",
  "print-request:claim",
  "print-request:finish",
  "stock:elsewhere",
  "alerts:list",
  "alerts:count",
  "alerts:history",
  "alerts:seen",
  "alerts:act",
  "returns:create",
  "returns:by-order",
  "returns:goods-sales",
  "unlinked-refunds:create",
  "unlinked-refunds:day",
  "fbr:health",
  "fbr:post",
  "tappe:create-set",
  "tappe:update-set",
  "tappe:set-default",
  "tappe:retire-set",
  "tappe:restore-set",
  "tappe:update-tile",
  "tappe:retire-tile",
  "tappe:restore-tile",
  "tappe:import-tiles",
  "export:save-file",
] as const;
export type InvokeChannel = (typeof INVOKE_CHANNELS)[number];

/** One-way messages from a page; nobody answers them. */
export const SEND_CHANNELS = ["log:write"] as const;
export type SendChannel = (typeof SEND_CHANNELS)[number];

/** Messages from the host to the main window's page. */
export const PUSH_CHANNELS = [
  "sync:event",
  "sync:status",
  "backup:progress",
  "backup:due",
  "update:status",
  "terminal:disk-encryption",
  "terminal:server-contact",
] as const;
export type PushChannel = (typeof PUSH_CHANNELS)[number];
