import { expect, test } from "vitest";
import { createRandom } from "#dev/shop/random.ts";
import type { LanguageCode } from "#shared/constants/languages.ts";
import type { UserRole } from "#shared/constants/roles.ts";
import { ROUTES } from "#ui/routes/route-table.ts";
import type { Report } from "./report.ts";
import { ALL_PATHS, takeTour, type Visit } from "./tour.ts";

const { STRANGER_MOVES, STRANGER_SEED = "1", STRANGER_PATHS, STRANGER_SCENES } = process.env;

const faultsOf = ({ faults }: Report): string => [...faults.values()].join("\n\n");

test.skipIf(STRANGER_MOVES)("a careless stranger breaks nothing on any screen", { timeout: 900_000 }, async () => {
  const { home, newOrder, orderSummary, garments, myPay } = ROUTES;
  const report = await takeTour({
    country: "IR",
    seed: 1,
    visits: [
      { role: "brand_admin", language: "fa", moves: 5, paths: ALL_PATHS, retriesUntilOpen: true },
      { role: "cashier", language: "ur", moves: 4, paths: [newOrder.path, orderSummary.path, myPay.path] },
      { role: "store_manager", language: "en", moves: 4, paths: [home.path, garments.path, myPay.path] },
    ],
  });
  expect(faultsOf(report)).toBe("");
  expect(Object.values(ROUTES).filter(({ path }) => !report.routes.has(path))).toEqual([]);
});

const SHOPS = [
  { name: "Iran", country: "IR" },
  { name: "Pakistan", country: "PK" },
  { name: "fiscal branch", country: "PK", isFiscal: true },
  { name: "United States", country: "US" },
  { name: "Emirates", country: "AE" },
  { name: "first morning", country: "IR", size: "empty" },
] as const;

test.each(STRANGER_MOVES ? SHOPS : [])("the long walk: $name", { timeout: 0 }, async (shop) => {
  const seed = Number(STRANGER_SEED);
  const moves = Number(STRANGER_MOVES);
  const visits = [
    ...(STRANGER_PATHS || "size" in shop ? [] : fromScenes(seed, moves)),
    ...(STRANGER_SCENES ? [] : everyRoleAndLanguage(seed, moves)),
  ];
  const report = await takeTour({ ...shop, seed, visits });
  expect(faultsOf(report)).toBe("");
});

const LANGUAGES: readonly LanguageCode[] = ["fa", "ur", "en"];
const SHARE_OF_MOVES: readonly (readonly [UserRole, number])[] = [
  ["brand_admin", 1],
  ["cashier", 0.5],
  ["store_manager", 1],
];

function everyRoleAndLanguage(seed: number, moves: number): Visit[] {
  const random = createRandom(seed);
  const shuffledPaths = () =>
    (STRANGER_PATHS?.split(" ") ?? ALL_PATHS)
      .map((path) => ({ path, rank: random.between(0, 1) }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ path }) => path);
  return LANGUAGES.flatMap((_, round) =>
    SHARE_OF_MOVES.map(([role, share], at) => ({
      role,
      language: LANGUAGES[(seed + round + at) % LANGUAGES.length]!,
      moves: moves * share,
      paths: shuffledPaths(),
    })),
  );
}

/** A cashier sees other dialogs only where a manager has to approve. */
function fromScenes(seed: number, moves: number): Visit[] {
  const visit = (role: UserRole, turn: number, scenes: RegExp): Visit => ({
    role,
    language: LANGUAGES[(seed + turn) % LANGUAGES.length]!,
    moves,
    paths: [],
    scenes,
  });
  return [
    visit("store_manager", 0, new RegExp(STRANGER_SCENES ?? "")),
    visit("cashier", 1, /^(goods-approval|return-unlinked-piece)$/),
  ];
}
