import type { Bridge } from '../../bridge/page'
import { createNavigation, nowhere } from '../../src/renderer/frame/navigation/navigation'
import { teamHubPanelState } from '../../src/renderer/teamHub/state/teamPanel'
import type { Project } from '../../src/types'
import { fakeBridge } from '../support/fakeIpc'
import { aMember } from '../support/teamHub'

/** A window's team state over the given members of the bridge, in a project `p` whose team is Ada. */
export function teamWindow(members: Partial<Bridge> = {}) {
  const project = { id: 'p', name: 'garden', kind: 'local', path: '/garden' } as Project
  const bridge = {
    ...fakeBridge().tarquen,
    createActionIntentTicket: async () => ({ ok: true, ticket: 't' }),
    listProjectTeam: async () => [aMember('ada', { name: 'Ada', alwaysOn: { on: false } as never })],
    listArchivedMembers: async () => ({ ok: false }),
    ...members,
  }
  const projects = { find: () => project }
  const navigation = createNavigation({ ...nowhere, projectId: 'p' })
  const panel = teamHubPanelState({ bridge, projects, navigation })
  return { project, bridge, projects, navigation, panel, notice: () => panel.state.getState().commandNotice }
}
