import source from '../sealed/packetReader.sealed.js?raw'
import { runSealedReader, type Sandbox, type SealedReader } from '../sealed/runSealedReader'

export const MAX_PACKET_BYTES = 512 * 1024

/** The exact candidate, for a reviewer without tools. */
export interface ReviewPacket {
  head: string
  tree: string
  status: string
  diff: string
  files: object[]
  proofFiles: object[]
  map: object | null
}

const READER: SealedReader = {
  name: 'native-review-read',
  source,
  maxBytes: MAX_PACKET_BYTES,
  withoutSandbox: 'Native review capture requires the fleet Seatbelt backend',
  withoutBoundary: 'No sealed review reader boundary',
}

export function captureNativeReviewPacket(
  sandbox: Sandbox,
  checkout: string,
  target: string,
  proofPaths: string[] = [],
): ReviewPacket {
  const args = [target, JSON.stringify(proofPaths)]
  const { status, stdout = '', stderr, error } = runSealedReader(sandbox, READER, checkout, args)
  if (status !== 0) throw new Error(stderr || error?.message || 'Sealed review reader failed')
  if (Buffer.byteLength(stdout) > MAX_PACKET_BYTES) throw new Error('Complete review packet exceeds 512 KiB')
  return JSON.parse(stdout)
}
