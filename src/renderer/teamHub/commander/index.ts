/** The team's orchestrator for other areas. It brings much wording, so import it only on demand. */
export { buildCommanderSupervisorQueueRun } from '../../../lib/teamHub/commander/supervisor/queueRun'
export { CommanderTranscript } from './CommanderTranscript'
export { commanderOf, useCommanderSupervisor } from './commander'
