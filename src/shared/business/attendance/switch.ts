import type { Brand } from "#shared/collections/brand/brand.schema.ts";

export const isAttendanceEnabled = (brand: Pick<Brand, "attendanceEnabled"> | undefined): boolean =>
  brand?.attendanceEnabled === true;
