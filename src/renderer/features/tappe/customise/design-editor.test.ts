/*
 * Runs the design editor against a real builder store, to show that one undo history covers both
 * the canvas and the links. Payloads are compared rather than inner state, so the tests check what
 * would be saved.
 */
import { expect, test } from "vitest";
import { emptyStateOf } from "#pattern/design/stored-state.ts";
import { asked, aSet } from "#pattern/testing/documents.ts";
import { Store } from "#ui/builder/store/store.ts";
import { createDesignEditor } from "#ui/features/tappe/customise/design-editor.ts";
import { openingState, payloadOfSet } from "#ui/features/tappe/customise/design-payload.ts";

/**
 * The store reports to the editor and the editor drives the store, so the store is built second
 * and attached last. Each state is cloned because `follow` expects a copy.
 */
function open() {
  const set = aSet({ groupBindings: [asked("ring-2", "lace")] });
  const opened = openingState(emptyStateOf(set));
  const editor = createDesignEditor({ set, opened, tiles: [] });
  const store = new Store({ state: opened, onChange: (state) => editor.follow(structuredClone(state)) });
  editor.attach(store);
  return { set, editor, store };
}

test("undo takes back the last link that was changed, whichever tab it is in, and no other", () => {
  const { set, editor, store } = open();
  const size = { paramKey: "wajab", fieldId: "size" };
  const changes = [
    () => editor.bindGroup("ring-1", asked("ring-1", "edge"), { itemId: store.items[0]?.id ?? "", tileId: undefined }),
    () => editor.bindSizesAndCodes({ paramBindings: [size] }),
    () => editor.bindGroup("ring-2", null),
    () => editor.bindSizesAndCodes({ codeAliases: [{ code: "a", tileId: "7" }] }),
  ];
  // Holds five payloads in the end: the opening one and one after each of the four changes. Undo
  // walks back through the first four, redo forward through the last four.
  const saved = [payloadOfSet(set)];
  for (const change of changes) {
    change();
    saved.push(editor.payload());
  }
  expect(saved.at(-1)).toMatchObject({ groupBindings: [asked("ring-1", "edge")], paramBindings: [size] });
  for (const earlier of saved.slice(0, -1).reverse()) {
    store.undo();
    expect(editor.payload()).toEqual(earlier);
  }
  for (const later of saved.slice(1)) {
    store.redo();
    expect(editor.payload()).toEqual(later);
  }
});

test("undo does not take back the question that a new default has taken over", () => {
  const { editor, store } = open();
  editor.bindGroup("ring-2", null);
  // This changes the bindings without a builder step, so the single undo reaches the removal of
  // the "ring-2" link and leaves nothing more to undo.
  editor.followSetChoice(asked("@set", "design"));
  store.undo();
  expect(editor.payload().groupBindings).toEqual([asked("@set", "design"), asked("ring-2", "lace")]);
  expect(store.canUndo).toBe(false);
});
