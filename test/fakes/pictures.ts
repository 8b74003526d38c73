import { crc32, deflateSync } from 'node:zlib'

/** A real PNG of any size: bands of brown, from dark at the top to pale. */
export function stripedPng(width: number, height: number): Buffer {
  const header = Buffer.from([0, 0, 0, 0, 0, 0, 0, 0, 8, 2, 0, 0, 0])
  header.writeUInt32BE(width, 0)
  header.writeUInt32BE(height, 4)
  const rows = Array.from({ length: height }, (_, y) => {
    const light = 28 * Math.floor((5 * y) / height)
    const colour = Buffer.of(74 + light, 52 + light, 36 + light)
    return Buffer.concat([Buffer.of(0), Buffer.alloc(3 * width, colour)])
  })
  return Buffer.concat([
    Buffer.from('\x89PNG\r\n\x1a\n', 'latin1'),
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(Buffer.concat(rows))),
    chunk('IEND', Buffer.alloc(0)),
  ])
}

function chunk(name: string, data: Buffer): Buffer {
  const named = Buffer.concat([Buffer.from(name), data])
  const framed = Buffer.concat([Buffer.alloc(4), named, Buffer.alloc(4)])
  framed.writeUInt32BE(data.length, 0)
  framed.writeUInt32BE(crc32(named), framed.length - 4)
  return framed
}
