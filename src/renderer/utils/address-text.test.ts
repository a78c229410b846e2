/*
 * Pins how an address becomes one line, from missing parts to the choice of comma.
 */
import { expect, it } from "vitest";
import { formatPostalAddress } from "#ui/utils/address-text.ts";

it("leaves out what is missing and takes the comma of the script", () => {
  expect(formatPostalAddress({ street: "", city: "Lahore" })).toBe("Lahore");
  expect(formatPostalAddress({ street: "12 Mall Road", city: "Lahore", province: "Punjab" })).toBe(
    "12 Mall Road, Lahore, Punjab",
  );
  // One part in Arabic script is enough to change the comma, even before a Latin city.
  expect(formatPostalAddress({ street: "خیابان ولیعصر", city: "Tehran" })).toBe("خیابان ولیعصر، Tehran");
  expect(formatPostalAddress({ street: "" })).toBeUndefined();
});
