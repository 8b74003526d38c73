import { build } from 'esbuild'
import type { Measure } from './measurement'
import { startBareBrowser, withHome } from './running'

interface Streamed {
  otherRows: number
  replyFrames: number
  keys: number[]
}

/** What a fast answer costs the rest of the chat: 2,000 words a second, below 500 messages. */
export const streaming: Measure = async screen => {
  const { outputFiles } = await build({
    entryPoints: ['src/renderer/chat/model/streaming.bench.tsx'],
    bundle: true,
    write: false,
    jsx: 'automatic',
    outdir: 'dist/bench',
    define: { 'process.env.NODE_ENV': '"production"' },
  })
  const script = outputFiles.find(({ path }) => path.endsWith('.js'))!.text
  const { otherRows, replyFrames, keys } = await withHome(async home => {
    const { page, stop } = await startBareBrowser(home, screen)
    const streamed = await page.evaluate<Streamed>(`${script};measureStreaming()`)
    await stop()
    return streamed
  })
  if (replyFrames === 0) throw new Error('The streaming reply was never drawn.')
  return [
    { name: 'Other rows drawn by streamed words', unit: '%', runs: [(otherRows / 500) * 100], aim: 0 },
    { name: 'One key while an answer streams', unit: 'ms', runs: keys, aim: 16 },
  ]
}
