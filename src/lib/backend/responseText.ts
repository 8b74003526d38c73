const MIB = 1024 * 1024

/** Reads a body to its end and keeps its beginning, so that no answer can fill the memory. */
export async function collectResponse(body: AsyncIterable<Uint8Array>, limit = MIB) {
  const kept: Uint8Array[] = []
  let length = 0
  for await (const chunk of body) {
    if (length < limit) kept.push(chunk.subarray(0, limit - length))
    length += chunk.length
  }
  return { text: Buffer.concat(kept).toString('utf8'), isWhole: length <= limit }
}

export const collectResponseText = async (body: AsyncIterable<Uint8Array>, limit?: number): Promise<string> =>
  (await collectResponse(body, limit)).text
