import { z } from "#shared/inputs/zod.ts";
import { isObject } from "#shared/utils/unknown-values.ts";

/**
 * Request bodies that the host forwards to head office. They are validated with head office's own schemas but forwarded
 * unchanged: the schemas' parsed output is not used.
 */

export const RECORD_ID = /^[0-9A-Za-z_-]{1,64}$/;

export const sharedBody = <Schema extends z.ZodType>(operation: Schema) =>
  checkedUnchanged<z.input<Schema>>((body) => problemsOf(operation, body));

type Body = Readonly<Record<string, unknown>>;

/** Creates a pattern set. The request is the body itself, with the default flag sent as `makeDefault`. */
export const tappeCreation = (operation: z.ZodType) =>
  checkedUnchanged<Body>((request) => {
    if (!isObject(request)) return refusal("A request is an object.");
    return problemsOfRest(request, (rest) => {
      const { makeDefault, ...others } = rest;
      return problemsOf(operation, Object.hasOwn(rest, "makeDefault") ? { ...others, isDefault: makeDefault } : others);
    });
  });

/** Changes one pattern set or tile. Without an `operation` schema, the body may hold only the user's id. */
export const tappeChange = (operation?: z.ZodType) =>
  checkedUnchanged<{ readonly id: string; readonly body: Body }>((request) => {
    if (!isObject(request)) return refusal("A request is an object.");
    const { id, body } = request;
    if (!isRecordId(id)) return refusal("A bad id.", "id");
    if (!isObject(body)) return refusal("A body is an object.", "body");
    return problemsOfRest(body, (rest) => {
      if (operation) return problemsOf(operation, { ...rest, id });
      return Object.keys(rest).length > 0 ? refusal("Nothing but the person is sent.") : [];
    });
  });

interface Problem {
  readonly message: string;
  readonly path: readonly PropertyKey[];
}
type Validator<T> = (value: T) => readonly Problem[];

const checkedUnchanged = <Request>(validate: Validator<unknown>) =>
  z.custom<Request>().superRefine((request, context) => {
    for (const { message, path } of validate(request)) context.addIssue({ code: "custom", message, path: [...path] });
  });

/** The user is validated first, then the change. */
function problemsOfRest({ userId, ...rest }: Body, validate: Validator<Body>): readonly Problem[] {
  if (!isRecordId(userId)) return refusal("The signed-in person is required.", "userId");
  if (Object.hasOwn(rest, "brandId")) return refusal("The brand is the device's, never the request's.", "brandId");
  return validate(rest);
}

const problemsOf = (operation: z.ZodType, body: unknown): readonly Problem[] =>
  operation.safeParse(body).error?.issues ?? [];

const refusal = (message: string, ...path: string[]): readonly Problem[] => [{ message, path }];

const isRecordId = (value: unknown): value is string => typeof value === "string" && RECORD_ID.test(value);
