import { fieldRefusal } from "#shared/errors.ts";

export function refuse(field: string, constraint: string, message: string): never {
  throw fieldRefusal(field, constraint, message);
}
