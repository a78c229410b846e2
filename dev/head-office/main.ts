import { parseArgs } from "node:util";
import { startFiscalProgram } from "#dev/fiscal/program.ts";
import { startHeadOffice } from "#dev/head-office/start.ts";
import { SHOP_SIZES } from "#dev/shop/sizes.ts";
import { BUILD_COUNTRY } from "#shared/constants/build.ts";
import { COUNTRY_FEATURES, SUPPORTED_COUNTRIES } from "#shared/constants/countries.ts";
import { FBR_IMS_PORT } from "#shared/constants/tax.ts";
import "#shared/load.ts";
import { z } from "#shared/inputs/zod.ts";
import { keysOf } from "#shared/utils/keys-of.ts";

const choice = <K extends string>(registry: Readonly<Record<K, unknown>>) =>
  z.enum(keysOf(registry) as unknown as readonly [K, ...K[]]);

const { values } = parseArgs({
  options: {
    port: { type: "string", default: "4780" },
    country: { type: "string", default: BUILD_COUNTRY },
    size: { type: "string", default: "small" },
    seed: { type: "string", default: "1" },
    data: { type: "string", default: ".data" },
    fresh: { type: "boolean", default: false },
  },
});
const { port, country, size, seed } = z
  .object({
    port: z.coerce.number(),
    country: choice(SUPPORTED_COUNTRIES),
    size: choice(SHOP_SIZES),
    seed: z.coerce.number(),
  })
  .parse(values);

const office = await startHeadOffice({
  port,
  country,
  size,
  seed,
  isFresh: values.fresh,
  dataFile: `${values.data}/head-office-${country}-${size}.jsonl`,
});

if (COUNTRY_FEATURES[country].fbr) {
  const dataFile = `${values.data}/fiscal-${country}-${size}.jsonl`;
  const where = await startFiscalProgram({ port: FBR_IMS_PORT, dataFile, isFresh: values.fresh }).then(
    ({ origin }) => `${origin}   for the second branch, which is integrated`,
    (error: unknown) => `not started: ${String(error)}`,
  );
  console.log(`FBR program   ${where}`);
}
console.log(`Head office   ${office.origin}`);
for (const { code, storeName } of office.pairingCodes) {
  console.log(`Pairing code  ${code.slice(0, 5)}-${code.slice(5)}   ${storeName}`);
}
for (const { username, password = "(changed at a till)", name, role } of office.signIns) {
  console.log(`Sign in as    ${username.padEnd(10)} ${password}   ${name}, ${role}`);
}

for (const signal of ["SIGINT", "SIGTERM"] as const) {
  process.once(signal, () => void office.close().then(() => process.exit(0)));
}
