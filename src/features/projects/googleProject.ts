import type { MainBridge } from '../../../bridge/main'
import { textOf } from '../../lib/base/json/fields'
import type { ProjectsNeighbours } from '../../lib/projects/neighbours'
import type { PageMessage } from '../../lib/security/pages'

export interface GoogleProjectNeeds {
  bridge: MainBridge
  isTrustedSender: (message: PageMessage) => boolean
  neighbours: Pick<ProjectsNeighbours, 'google'>
}

/** The project that a page works on, as verified for one sign-in. */
export interface WorldWindowBinding {
  projectId: string
  generation: number
  session: unknown
}

/** Makes a project the one for which its window uses Google. Answers the bindings, by the id of the page. */
export function googleProjectFeature({ bridge, isTrustedSender, neighbours }: GoogleProjectNeeds) {
  const worldWindowScopeGenerations = new Map<number, number>()
  const worldWindowBindings = new Map<number, WorldWindowBinding>()

  bridge.handle('setActiveGoogleProject', async (given, message) => {
    if (!isTrustedSender(message)) return { ok: false, error: 'untrusted sender' }
    const page = message.sender.id
    const generation = (worldWindowScopeGenerations.get(page) ?? 0) + 1
    worldWindowScopeGenerations.set(page, generation)
    worldWindowBindings.delete(page)
    const { session, ...answer } = await neighbours.google.bind(page, textOf(given))
    // A window that has gone on to another project meanwhile keeps that one.
    if (answer.ok && worldWindowScopeGenerations.get(page) === generation) {
      worldWindowBindings.set(page, { projectId: answer.projectId ?? '', generation, session })
    }
    return answer
  })

  return { worldWindowScopeGenerations, worldWindowBindings }
}
