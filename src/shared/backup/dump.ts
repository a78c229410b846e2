import { getManyValues, none } from "stream-chain/defs.js";
import { Assembler } from "stream-json/core/assembler.js";
import { jsonParser } from "stream-json/core/parser.js";
import { appError } from "#shared/errors.ts";
import { z } from "#shared/inputs/zod.ts";

/** A document's own fields, and the local database's notes about it under `_meta`. */
type DumpedDocument = { readonly id: string; readonly _meta?: object } & Readonly<Record<string, unknown>>;

export interface CollectionDump {
  readonly name: string;
  readonly schemaHash: string;
  readonly docs: readonly DumpedDocument[];
}

/**
 * The JSON content of a backup. It can exceed the maximum string length, so it is always written and read in pieces.
 */
export interface TerminalDump {
  readonly name: string;
  readonly instanceToken: string;
  readonly collections: readonly CollectionDump[];
}

/** The parser's nesting depth inside each of these. */
const DEPTH = { collections: 2, collection: 3, docs: 4 } as const;

const collectionHead = z.object({ name: z.string(), schemaHash: z.string() });
/** The shape of a dump after its documents have been taken out. */
const emptiedDump = z.object({ collections: z.array(collectionHead.extend({ docs: z.tuple([]) })) });

/**
 * Parses a dump from its UTF-8 bytes. Every collection, even an empty one, is yielded in one or more batches, each with
 * at most the documents that one piece completed. A truncated text throws at its end, after the earlier batches.
 */
export async function* readDump(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<CollectionDump> {
  const reader = new DumpReader();
  const decoder = new TextDecoder("utf-8", { fatal: true });
  for await (const piece of pieces) yield* damagedIfThrown(() => reader.read(decoder.decode(piece, { stream: true })));
  yield* damagedIfThrown(() => reader.end(decoder.decode()));
}

class DumpReader {
  readonly #parse = jsonParser({ streamValues: false });
  readonly #assembler = new Assembler();
  #collection: unknown;
  #docs: DumpedDocument[] = [];

  read(text: string | typeof none): CollectionDump[] {
    const batches: CollectionDump[] = [];
    // `none` tells the parser that the text has ended; its types leave that out.
    const tokens = this.#parse(text as string);
    const assembler = this.#assembler;
    for (const token of tokens === none ? [] : getManyValues(tokens)) {
      assembler.consume(token);
      if (token.name === "startObject" && this.#isAt("collection")) this.#collection = assembler.current;
      if (token.name !== "endObject") continue;
      // Taken out of the tree that the assembler builds, which would otherwise grow to the whole dump.
      if (this.#isAt("docs")) this.#docs.push(...(assembler.current as DumpedDocument[]).splice(-1));
      else if (this.#isAt("collections")) batches.push(this.#takeBatch());
    }
    if (this.#docs.length > 0) batches.push(this.#takeBatch());
    return batches;
  }

  end(text: string): CollectionDump[] {
    const batches = [...this.read(text), ...this.read(none)];
    emptiedDump.parse(this.#assembler.current);
    return batches;
  }

  #isAt(place: keyof typeof DEPTH): boolean {
    if (this.#assembler.depth !== DEPTH[place]) return false;
    const [list, , field] = this.#assembler.path;
    return list === "collections" && (place !== "docs" || field === "docs");
  }

  #takeBatch(): CollectionDump {
    return { ...collectionHead.parse(this.#collection), docs: this.#docs.splice(0) };
  }
}

function damagedIfThrown<T>(read: () => T): T {
  try {
    return read();
  } catch (error) {
    const reason = error instanceof z.ZodError || !(error instanceof Error) ? "not a dump" : error.message;
    throw appError("VALIDATION_FAILED", `The data in this backup is incomplete or damaged (${reason}).`, {
      field: "backupFile",
      constraint: "dump",
    });
  }
}
