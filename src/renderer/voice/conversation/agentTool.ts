/** The voice model's only tool: it passes on what the person has asked for. */
import * as z from 'zod/mini'
import { messageOf } from '../../../lib/base/errors'
import type { VoiceTelemetryPayload } from '../../../types'
import { defineVoiceTool } from '../session/tools'
import type { VoiceCommand } from './commandRunner'
import { recordForSelfTest } from './selfTestLists'

export interface AgentToolNeeds {
  isChatSelected(): boolean
  runCommand(command: VoiceCommand): Promise<string>
  /** Into the conversation that asked, if it still runs. */
  feedBack(command: string, result: string): void
  log(event: VoiceTelemetryPayload): void
}

const name = 'run_agent_turn'

export const defineAgentTool = ({ isChatSelected, runCommand, feedBack, log }: AgentToolNeeds) =>
  defineVoiceTool({
    name,
    description:
      'Does what the user asks: an action on their computer or in their browser, work in their project, or the status or cancellation of the running task.',
    parameters: z.object({
      command: z.string().check(z.minLength(1), z.describe('The request, in the user’s exact words.')),
      target_project: z.optional(z.string().check(z.describe('The project, if the user has named one.'))),
    }),
    async execute({ command, target_project: targetProject }) {
      const record = (outcome: object) =>
        recordForSelfTest('__TARQUEN_VOICE_SMOKE_CALLS', () => ({ name, command, targetProject, ...outcome }))
      try {
        if (!isChatSelected())
          throw new Error(
            'The voice chat changed. Start voice in the selected chat before sending another task.',
          )
        let hasAnswered = false
        let held: string | undefined
        function onLateResult(result: string): void {
          if (hasAnswered) feedBack(command, result)
          else held = result
        }
        const firstLine = await runCommand({ command, targetProject, onLateResult })
        hasAnswered = true
        const answer = held ?? firstLine
        record({ answer })
        return { ok: true, answer }
      } catch (error) {
        const message = messageOf(error)
        record({ error: message })
        log({
          kind: 'voice_tool_error',
          eventType: 'voice.tool.failed',
          message,
          severity: 'error',
          toolName: name,
        })
        throw error
      }
    },
  })
