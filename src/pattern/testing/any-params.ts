import * as fc from "fast-check";
import { type ParamDef, type ParamMap, PARAMS } from "#pattern/template/params.ts";

/** The ends of a range are where pieces degenerate, so they come up as often as the values between them. */
const anyValue = ({ min, max, step, default: usual }: ParamDef) =>
  fc.oneof(
    fc.constantFrom(min, max, usual),
    fc.noBias(fc.integer({ min: 0, max: (max - min) / step })).map((steps) => min + steps * step),
  );

/** Parameter sets over the whole range of every parameter. */
export const anyParams: fc.Arbitrary<ParamMap> = fc.record(
  Object.fromEntries(PARAMS.map((param) => [param.key, anyValue(param)])),
);
