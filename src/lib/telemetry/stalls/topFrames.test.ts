import { expect, test } from 'vitest'
import { openProfiler } from './profiler'
import { stallProfileTopFrames } from './topFrames'

const frame = (id: number, functionName: string, url: string, hitCount: number, children?: number[]) => ({
  id,
  hitCount,
  children,
  callFrame: { functionName, url, lineNumber: url ? 6 : -1, columnNumber: 0, scriptId: '' },
})

const nodes = [
  frame(1, '(root)', '', 0, [2, 3, 6, 7]),
  frame(2, '(idle)', '', 900),
  frame(3, '', 'file:///app/dist/main.js', 0, [4]),
  frame(4, 'readFileSync', 'node:fs', 0, [5]),
  frame(5, 'read', '', 20),
  frame(6, '(garbage collector)', '', 30),
  frame(7, 'run', '', 10),
]

test.each([
  [900, '(garbage collector)@:0x30 | read@:0x20 <= (anon)@dist/main.js:7 | run@:0x10 (native)'],
  [50, '(garbage collector)@:0x30 | run@:0x10 (native)'],
  [5, '(garbage collector)@:0x30'],
])('the hottest frames in %i characters', (maxChars, text) => {
  expect(stallProfileTopFrames({ nodes }, maxChars)).toBe(text)
})

test("the runtime's profiler finds the function that holds the thread", async () => {
  function holdTheThread() {
    const start = process.cpuUsage()
    let sum = 0
    while (process.cpuUsage(start).user < 300_000) for (let i = 0; i < 1e6; i++) sum += i
    return sum
  }
  const profiler = (await openProfiler())!
  profiler.start()
  holdTheThread()
  expect(stallProfileTopFrames(profiler.take()!)).toContain('holdTheThread@stalls/topFrames.test.ts')
  // On a busy machine, the last samples may arrive late.
  await expect.poll(() => stallProfileTopFrames(profiler.take()!)).not.toContain('holdTheThread')
  profiler.stop()
})
