/**
 * The mind, using the home teammate's installed model through a helper of its own, which keeps it loaded during use.
 */
import { spawnTied } from '../../base/process/tiedChild'
import { createHomePlayer, type HomePlayerOptions } from '../homePlayer'
import { HELPER_MISSING } from '../identity'
import { createMind, type Mind, type ModelTurn } from './mind'

export interface LocalMind extends Mind {
  /** The next idea or question loads it again. */
  unloadModel(): Promise<void>
}

export interface LocalMindOptions {
  dir: string
  installed: HomePlayerOptions
  turnLimitMs?: number
}

export async function createLocalMind({
  dir,
  installed,
  turnLimitMs = 45_000,
}: LocalMindOptions): Promise<LocalMind> {
  if (!installed.scriptPath) throw new Error(HELPER_MISSING)
  const children = new Set<ReturnType<typeof spawnTied>>()
  const player = createHomePlayer({
    ...installed,
    limits: { killGraceMs: 2000 },
    spawnFn(...launch) {
      const tied = spawnTied(...launch)
      children.add(tied)
      tied.child.once('close', () => children.delete(tied))
      return tied
    },
  })

  const turn: ModelTurn = async (messages, { maxTokens, onText }) => {
    let text = ''
    const { child, done } = player.answer({
      messages,
      maxTokens,
      onDelta(piece) {
        text += piece
        onText?.(piece)
      },
    })
    const limit = setTimeout(() => {
      child.kill()
      void player.stopWarm()
    }, turnLimitMs)
    await done.finally(() => clearTimeout(limit))
    return text
  }

  const mind = await createMind({ dir, generate: turn, stream: turn })
  return {
    ...mind,
    unloadModel: player.stopWarm,
    async close() {
      await mind.close()
      await Promise.all([player.stopWarm(), ...[...children].map(({ end }) => end())])
    },
  }
}
