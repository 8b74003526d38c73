import type { Contribution } from '../frame'

export const contribution: Contribution = {
  start: workbench =>
    workbench.bridge.onNightModeEvent(async status =>
      (await import('./ambientSession')).ambientSessionOf(workbench).syncAmbientCard(status),
    ),
}
