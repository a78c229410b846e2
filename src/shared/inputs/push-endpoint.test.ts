/*
 * Pairs endpoint addresses with the expected answer, mostly near misses of an allowed host.
 */
import { expect, test } from "vitest";
import { isAllowedPushEndpoint } from "#shared/inputs/push-endpoint.ts";

// Port 443 passes because URL parsing drops the default port of https, and capitals pass because
// it lowercases the host. Text before an @ is a user name, not the host.
test.each([
  ["https://fcm.googleapis.com/fcm/send/abc", true],
  ["https://fcm.googleapis.com:443/send", true],
  ["https://Updates.Push.Services.Mozilla.com/wpush/v2/x", true],
  ["https://push.services.mozilla.com/x", false],
  ["https://evil-push.services.mozilla.com/x", false],
  ["https://fcm.googleapis.com.evil.example/x", false],
  ["https://fcm.googleapis.com@evil.example/x", false],
  ["https://user@fcm.googleapis.com/x", false],
  ["https://fcm.googleapis.com:8443/x", false],
  ["http://fcm.googleapis.com/x", false],
  ["/fcm/send", false],
])("push endpoint %s: %s", (endpoint, allowed) => {
  expect(isAllowedPushEndpoint(endpoint)).toBe(allowed);
});
