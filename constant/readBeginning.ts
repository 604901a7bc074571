type Body = AsyncIterable<Uint8Array> | ReadableStream<Uint8Array> | null

/** The beginning of what another host answers. After so many bytes nobody listens any more. */
export async function readBeginning(body: Body, most: number): Promise<Uint8Array<ArrayBuffer>> {
  const parts: Uint8Array[] = []
  let size = 0
  for await (const part of (body ?? []) as AsyncIterable<Uint8Array>) {
    parts.push(part.subarray(0, most - size))
    size += parts.at(-1)!.length
    if (size === most) break
  }
  const bytes = new Uint8Array(size)
  for (const part of parts.toReversed()) bytes.set(part, (size -= part.length))
  return bytes
}

export const readText = async (body: Body, most: number): Promise<string> =>
  new TextDecoder().decode(await readBeginning(body, most))
