import { map, type Observable } from "rxjs";
import {
  type AccrualBasis,
  accrueSalary,
  type SalaryAccrual,
  type SalaryTerms,
} from "#shared/business/pay/salary-accrual.ts";
import type { TillDatabase } from "#ui/db/till-database.ts";

/** Emits the brand's adjustments, or one person's, cancelled ones included. */
export const salaryAdjustments$ = (database: TillDatabase, brandId: string, designerId?: string) =>
  database.salary_adjustments.find({
    selector: { brandId, ...(designerId && { designerId }) },
    index: ["brandId", "designerId", "year", "month"],
    sort: { designerId: "asc", year: "asc", month: "asc" },
  }).$;

export const wagePlaces$ = (database: TillDatabase, brandId: string) =>
  database.wage_places.find({ selector: { brandId }, index: ["brandId", "from"], sort: { from: "asc" } }).$;

interface AccrualInput extends AccrualBasis {
  readonly brandId: string;
  readonly designerId: string;
  readonly terms: SalaryTerms;
}

/** The person's whole wage, whichever places pay it. */
export const artisanAccrual$ = (
  database: TillDatabase,
  { brandId, designerId, terms, ...basis }: AccrualInput,
): Observable<SalaryAccrual> =>
  salaryAdjustments$(database, brandId, designerId).pipe(map((rows) => accrueSalary(terms, rows, basis)));
