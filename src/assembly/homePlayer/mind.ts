/** The private idea cards. They load when a window or a private listening session first asks for them. */
import { join } from 'node:path'
import { registerMindIpc, type SharedMind } from '../../features/homePlayer/mind'
import type { Areas } from '..'

export function assembleMind({ application, homePlayer, launch, security, windows }: Areas): SharedMind {
  const { bridge, isTrustedSender } = security
  const mind = registerMindIpc({
    bridge,
    isTrustedSender,
    log: launch.telemetry.logTelemetry,
    broadcast: () => bridge.push(windows.pages(), 'onMindChanged'),
    async create() {
      const { createLocalMind } = await import('../../lib/homePlayer/mind/localMind')
      const { installed } = await homePlayer.teammate()
      return createLocalMind({ dir: join(launch.dataFolder, 'mind'), installed: installed() })
    },
  })
  application.beforeQuit.push(mind.close)
  return mind
}
