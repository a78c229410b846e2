import "fake-indexeddb/auto";
import { act, Component, type ReactNode } from "react";
import { map, type Observable, of, Subject, throwError } from "rxjs";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Store } from "#shared/collections/store/store.schema.ts";
import { BootContext, type BootValue } from "#ui/boot/boot-value.ts";
import { renderComponent } from "#ui/components/testing.tsx";
import { IndexedDbPort } from "#ui/db/store/indexed-db-port.ts";
import { documentFor } from "#ui/db/testing/documents.ts";
import { openTillDatabase, type TillDatabase } from "#ui/db/till-database.ts";
import type { LiveQuery } from "#ui/hooks/live-reads.ts";
import { useFreshStream, useStream, useTolerantStream, useTolerantStreamState } from "#ui/hooks/streams.ts";
import { standInForHost } from "#ui/testing/host.ts";

let database: TillDatabase;
let log: readonly { readonly message: string }[];
beforeEach(async () => {
  ({ logged: log } = standInForHost({}));
  database = await openTillDatabase(new IndexedDbPort("hooks"));
  for (const id of ["1", "2", "3"]) {
    await database.stores.insert(documentFor("stores", { id, name: id }));
  }
});
afterEach(() => database.remove());

/** Maps to new row objects on every result. */
interface Row {
  readonly id: string;
  readonly names: readonly string[];
}
const toRow = ({ id, name }: Store): Row => ({ id, names: [name] });
const rows$ = vi.fn<LiveQuery<{ ids: readonly string[] }, readonly Row[]>>((db, { ids }) =>
  db.stores.find({ selector: { id: { $in: ids } } }).$.pipe(map((stores) => stores.map(toRow))),
);

const inTill = (screen: ReactNode) => <BootContext value={{ database } as BootValue}>{screen}</BootContext>;

/** Renders nothing, and records the value of each render. */
function screenOf<T>(read: () => T) {
  const seen: T[] = [];
  function Screen(_props: { readonly typed?: string }) {
    seen.push(read());
    return null;
  }
  return { Screen, seen, last: () => seen.at(-1) };
}

test("typing reads nothing again, and a changed document changes its own row only", async () => {
  rows$.mockClear();
  const { Screen, seen, last } = screenOf(() => useStream(rows$, { ids: ["1", "2"] }));
  const { rerender } = renderComponent(inTill(<Screen />));
  expect(last()).toBeUndefined();
  await vi.waitFor(() => expect(last()).toHaveLength(2));
  const before = last();

  for (const typed of ["a", "al", "ali"]) rerender(inTill(<Screen typed={typed} />));
  expect(rows$).toHaveBeenCalledOnce();
  expect(last()).toBe(before);

  await act(() => database.stores.modify("2", (current) => ({ ...current, name: "changed" })));
  await vi.waitFor(() => expect(last()?.[1]).toEqual({ id: "2", names: ["changed"] }));
  expect(last()?.[0]).toBe(before?.[0]);

  const drawings = seen.length;
  await act(() => database.stores.modify("2", (current) => ({ ...current, phone: "not shown" })));
  expect(seen).toHaveLength(drawings);
});

test("screens with the same query share one read, and the next screen gets the result at once", async () => {
  rows$.mockClear();
  const first = screenOf(() => useStream(rows$, { ids: ["3"] }));
  const second = screenOf(() => useStream(rows$, { ids: ["3"] }));
  const { rerender } = renderComponent(inTill(<first.Screen />));
  await vi.waitFor(() => expect(first.last()).toHaveLength(1));
  rerender(inTill(<second.Screen />));
  expect(second.seen[0]).toBe(first.last());
  expect(rows$).toHaveBeenCalledOnce();
});

test("a fresh stream never renders the previous input's result", async () => {
  let id = "1";
  const { Screen, seen, last } = screenOf(() => `${id} ${useFreshStream(rows$, { ids: [id] })?.[0]?.id}`);
  const { rerender } = renderComponent(inTill(<Screen />));
  await vi.waitFor(() => expect(last()).toBe("1 1"));
  id = "2";
  rerender(inTill(<Screen />));
  await vi.waitFor(() => expect(last()).toBe("2 2"));
  expect(seen).not.toContain("2 1");
});

test("the last result stays until the next arrives, and is cleared when there is no input", async () => {
  let ids: readonly string[] | undefined = ["1"];
  const { Screen, last } = screenOf(() => {
    const { status, value } = useTolerantStreamState("the rows", rows$, ids && { ids });
    return `${status} ${value?.map(({ id }) => id).join()}`;
  });
  const { rerender } = renderComponent(inTill(<Screen />));
  await vi.waitFor(() => expect(last()).toBe("ready 1"));
  ids = ["2", "3"];
  rerender(inTill(<Screen />));
  expect(last()).toBe("loading 1");
  await vi.waitFor(() => expect(last()).toBe("ready 2,3"));
  ids = undefined;
  rerender(inTill(<Screen />));
  expect(last()).toBe("loading undefined");
});

class Boundary extends Component<{ readonly children: ReactNode }> {
  override state = { caught: "" };
  static getDerivedStateFromError = (error: unknown) => ({ caught: String(error) });
  override render = () => this.state.caught || this.props.children;
}

test("a failing read stops the screen, or is logged while the last result stays", () => {
  const answers = new Subject<string>();
  const failing: LiveQuery<true, string> = () => answers;
  const strict = screenOf(() => useStream(failing, true));
  const tolerant = screenOf(() => useTolerantStream("the profiles could not be read", failing, true));
  const { container } = renderComponent(
    inTill(
      <>
        <Boundary>
          <strict.Screen />
        </Boundary>
        <tolerant.Screen />
      </>,
    ),
  );
  act(() => answers.next("ours"));
  act(() => answers.error(new Error("the disk is gone")));
  expect(container.textContent).toBe("Error: the disk is gone");
  expect(tolerant.last()).toBe("ours");
  expect(log.map(({ message }) => message)).toContain(
    "a data stream failed and the screen carried on: the profiles could not be read",
  );
});

test("a failed read restarts when the screen is retried", async () => {
  let isBroken = true;
  const query = (): Observable<string> => (isBroken ? throwError(() => new Error("not yet")) : of("there"));
  const { Screen, last } = screenOf(() => useStream(query, true));
  const { rerender } = renderComponent(
    inTill(
      <Boundary key="first">
        <Screen />
      </Boundary>,
    ),
  );
  isBroken = false;
  await act(async () => {});
  rerender(
    inTill(
      <Boundary key="again">
        <Screen />
      </Boundary>,
    ),
  );
  expect(last()).toBe("there");
});
