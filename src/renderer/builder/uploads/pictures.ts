import { isImageFile } from "#ui/builder/library/constants.ts";

/** Pictures to trace, each with the name of its folder, and how many other files came with them. */
export interface Pictures {
  readonly items: { readonly file: File; readonly group: string }[];
  skipped: number;
}

function take(found: Pictures, file: File | undefined, group: string): void {
  if (file && !file.name.startsWith(".") && isImageFile(file)) found.items.push({ file, group });
  else found.skipped++;
}

export function fromInput(files: readonly File[]): Pictures {
  const found: Pictures = { items: [], skipped: 0 };
  for (const file of files) take(found, file, (file.webkitRelativePath || "").split("/").at(-2) ?? "");
  return found;
}

/** Call it during the drop event: afterwards the transfer is empty. */
export async function fromDrop(transfer: DataTransfer): Promise<Pictures> {
  const dropped = [...transfer.items]
    .filter(({ kind }) => kind === "file")
    .flatMap((item) => item.webkitGetAsEntry() ?? item.getAsFile() ?? []);
  const found = fromInput(dropped.length > 0 ? dropped.filter((one) => one instanceof File) : [...transfer.files]);
  for (const entry of dropped) if (!(entry instanceof File)) await walk(found, entry, "");
  return found;
}

async function walk(found: Pictures, entry: FileSystemEntry, group: string): Promise<void> {
  if (entry.isFile) {
    const file = await new Promise<File | undefined>((done) => {
      (entry as FileSystemFileEntry).file(done, () => done(undefined));
    });
    take(found, file, group);
    return;
  }
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const nextBatch = () => new Promise<FileSystemEntry[]>((done) => reader.readEntries(done, () => done([])));
  for (let batch = await nextBatch(); batch.length > 0; batch = await nextBatch()) {
    for (const child of batch) await walk(found, child, entry.name);
  }
}

/** Pages that are not served securely have no SHA-256, so they fall back to FNV-1a and the length. */
export async function sha256(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  if (!(crypto as Partial<Crypto>).subtle) {
    const hash = bytes.reduce((sum, byte) => Math.imul(sum ^ byte, 16_777_619), 2_166_136_261) >>> 0;
    return `fnv-${hash.toString(16)}-${bytes.length}`;
  }
  const digest = new Uint8Array(await crypto.subtle.digest("SHA-256", bytes));
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, "0")).join("");
}
