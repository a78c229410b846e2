/*
 * Turns a refused field and its broken constraint into a `VALIDATION_FAILED` error.
 */
import { type AppError, appError } from "#shared/errors.ts";

export const refusal = (field: string, constraint: string, message: string): AppError =>
  appError("VALIDATION_FAILED", message, { field, constraint });
