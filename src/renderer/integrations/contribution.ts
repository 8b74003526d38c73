import type { Contribution, Workbench } from '../frame'
import { settingsBlock } from '../settings/settingsBlock'
import { lazyView } from '../ui'

export const contribution: Contribution = {
  views: {
    crm: lazyView(async () => (await import('./crm/CrmView')).CrmView),
    inbox: lazyView(async () => (await import('./mail/InboxView')).InboxView),
    calendar: lazyView(async () => (await import('./calendar/CalendarView')).CalendarView),
  },
  settings: [
    settingsBlock(
      'integrations',
      async () => (await import('./settings/IntegrationSettings')).IntegrationSettings,
    ),
  ],
  start: announceProject,
}

/** A Google request that names no project acts for the window's current one. */
function announceProject({ bridge, navigation }: Workbench): void {
  let announced: string | undefined
  function announce() {
    const { projectId } = navigation.state.getState().place
    if (!projectId || projectId === announced) return
    announced = projectId
    // A problem with the project is reported when Google is used in it.
    bridge.setActiveGoogleProject(projectId).catch(() => {})
  }
  navigation.state.subscribe(announce)
  announce()
}
