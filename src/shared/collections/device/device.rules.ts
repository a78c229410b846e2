/*
 * Declares the branch a terminal belongs to, what no two active terminals of a brand may share,
 * and which records keep a terminal from being removed.
 */
import { defineRules, restrict } from "#shared/rules/model.ts";

/**
 * Both unique rules look at active terminals only, so revoking one frees its code and its
 * fingerprint for another registration. The revoked document can stay, and with it the orders,
 * payments and closings that refer to it.
 */
export const DEVICE_RULES = defineRules("devices", {
  references: {
    storeId: { target: "stores", required: true, invariants: ["SAME_BRAND"] },
  },
  unique: [
    {
      fields: ["brandId", "deviceCode"],
      scope: "brand",
      where: { status: "active" },
      message:
        "Another active terminal already uses this code. Order numbers are built from it, so two terminals sharing one would produce duplicate numbers.",
    },
    {
      fields: ["brandId", "hardwareFingerprint"],
      scope: "brand",
      where: { status: "active" },
      message:
        "This machine is already registered as an active terminal. Revoke the existing registration before registering it again.",
    },
  ],
  cascades: [
    restrict("orders", "deviceId", "An order's number comes from its terminal's sequence."),
    restrict("payments", "deviceId", "Takings are reconciled per terminal."),
    restrict("day_closings", "deviceId", "Per-terminal closes are signed-off records."),
  ],
});
