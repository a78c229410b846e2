import { generatePath } from "react-router";
import { PLACES } from "#ui/routes/places.ts";

export const customerPath = (customerId: string): string => generatePath(PLACES.customerRecord.path, { customerId });

export const customerEditPath = (customerId: string): string => generatePath(PLACES.customerEdit.path, { customerId });
