/** The team's orchestrator as other areas need it. It comes with much wording, so import it only when it is asked for. */
export { buildCommanderSupervisorQueueRun } from '../../../lib/teamHub/commander/supervisor/queueRun'
export { CommanderTranscript } from './CommanderTranscript'
export { commanderOf, useCommanderSupervisor } from './commander'
