import { expect, test } from 'vitest'
import { SHAPES } from '../card'
import { drawPicture } from './drawPicture'
import { layOut } from './layouts'

// biome-ignore format: one shape a line
test.each([
  ['stack', 224, 360, '320,96 320,180 320,264', undefined],
  ['flow', 224, 360, '160,138 480,138 480,222', 'M480 170 L480 190'],
  ['contrast', 224, 360, '160,138 480,138 160,222', 'M320 110 L320 250'],
  ['loop', 224, 360, '160,100 160,260 480,180', 'M160 292 C160 348 480 348 480 212'],
  ['loop', 432, 368, '320,100 320,184 320,268', 'M320 300 C320 356 52 356 52 268 L52 100 C52 12 320 12 320 68'],
  ['target', 224, 360, '464,96 464,180 464,264', 'M128 180 L348 96'],
  ['target', 432, 436, '320,208 320,292 320,376', 'M52 96 L52 376'],
  ['tree', 224, 360, '320,138 160,222 480,222', 'M320 222 L272 222'],
  ['tree', 432, 360, '320,96 320,180 320,264', 'M52 96 L104 96'],
] as const)('a %s of three boxes, %i wide', (shape, width, canvasHeight, centres, line) => {
  const layout = layOut(shape, { count: 3, width, height: 56 })
  expect([layout.canvasHeight, layout.centres.join(' ')]).toEqual([canvasHeight, centres])
  expect(layout.lines).toEqual(line ? expect.arrayContaining([line]) : [])
})

test.each(SHAPES)('every box of a %s lies on the canvas', shape => {
  for (const word of ['word', '語'.repeat(20)])
    for (const count of [2, 3, 5, 6]) {
      const svg = drawPicture(shape, Array(count).fill(`${word} and four more words`))
      const canvasHeight = Number(/viewBox="0 0 640 (\d+)"/.exec(svg)?.[1])
      const boxes = [...svg.matchAll(/<rect x="(.*?)" y="(.*?)" width="(.*?)" height="(.*?)"/g)].map(box =>
        box.slice(1).map(Number),
      )
      expect(boxes.map(box => box[2])).toEqual(Array(count).fill(word === 'word' ? 224 : 432))
      expect(
        boxes.filter(
          ([x = 0, y = 0, w = 0, h = 0]) => !(x >= 0 && y >= 0 && x + w <= 640 && y + h <= canvasHeight),
        ),
      ).toEqual([])
    }
})

test('a label never becomes markup', () => {
  const svg = drawPicture('flow', ['<ScRipt>', 'onload="x"\ud800'])
  expect(svg).toContain('&lt;&#83;&#99;&#82;&#105;&#112;&#116;&gt;')
  expect(svg).toContain('&#61;&quot;x&quot;\ufffd')
})
