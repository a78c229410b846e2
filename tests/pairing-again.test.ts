import { readFileSync, writeFileSync } from "node:fs";
import { expect, test } from "vitest";
import { STAFF_PASSWORD } from "#dev/head-office/start.ts";
import { stringsFor } from "#ui/strings/string-table.ts";
import { startTill } from "./running-till.ts";

const t = stringsFor("fa");

test("a till whose pairing has stopped working is paired again, and its unsent work arrives", async () => {
  const till = await startTill({ size: "empty" });
  const { office } = till;
  const fill = (label: string, text: string) => till.page.getByLabel(new RegExp(`^${label}[ *]*$`)).fill(text);
  const connected = () => till.page.locator("header [data-slot=badge]", { hasText: t.syncOnline }).waitFor();
  const goToPairing = () => till.page.getByRole("link", { name: t.pairAgain }).click();
  async function pairAndSignIn() {
    await till.page.locator("input.font-mono").fill(office.pairingCodes[0]?.code ?? "");
    await till.page.keyboard.press("Enter");
    await fill(t.username, office.signIns.find(({ role }) => role === "cashier")?.username ?? "");
    await fill(t.password, STAFF_PASSWORD);
    await till.page.keyboard.press("Enter");
    await connected();
  }

  try {
    await pairAndSignIn();
    const device = () => office.archive.all("devices").at(-1);

    // Head office revokes the till while a customer is still unsent.
    office.setFaults([{ kind: "gone" }]);
    await till.page.locator("nav a[href='/customers']").click();
    await till.page.locator("a[href='/customers/new']").first().click();
    await fill(t.customerName, "Zarina Balouch");
    await fill(t.customerPhone, "09351112233");
    await till.page.keyboard.press("Enter");
    await till.page.getByRole("heading", { level: 1, name: "Zarina Balouch" }).waitFor();
    office.setDeviceStatus(device()?.deviceCode ?? "", "revoked");
    office.setFaults([]);
    await goToPairing();
    await pairAndSignIn();
    const arrived = () => office.archive.all("customers").filter(({ name }) => name === "Zarina Balouch").length;
    await expect.poll(arrived, { timeout: 60_000 }).toBe(1);

    // The stored secrets can no longer be decrypted, as after a copy from another computer.
    const { configPath } = await till.page.evaluate<{ configPath: string }>(
      `korvanest.invoke("terminal:get-info").then((answer) => answer.value)`,
    );
    await till.quit();
    const unreadable = Buffer.alloc(48).toString("base64");
    const record = JSON.parse(readFileSync(configPath, "utf8")) as object;
    writeFileSync(configPath, JSON.stringify({ ...record, encryptedPepper: unreadable }));
    await till.start();
    await goToPairing();
    await pairAndSignIn();
  } finally {
    await till.stop();
  }
});
