import { slashCommandsFeature } from '../features/chat/slashCommands'
import type { Areas } from '.'
import { slashCommandsSlots } from './slots'

export function assembleSlashCommands(areas: Areas): void {
  const { skills } = slashCommandsSlots(areas)
  slashCommandsFeature({ bridge: areas.security.bridge, homeDir: areas.launch.home, skills })
}
