export const PROOF_PATH = 'nuvro/runs/voice-self-edit-proof.md'
export const REPLY_ID = 'voice_resumable_assistant'

const COMMAND = `voice self edit command: update ${PROOF_PATH} and summarize`

/** The window's saved draft of a spoken turn that has read a file and is about to change it. */
export const cutOffDraft = (
  place: { projectId: string; threadId: string; projectPath: string },
  now: number,
) => ({
  ...place,
  requestId: 'voice_resumable_request',
  origin: 'voice',
  projectName: 'Voice Resumable Receipt Smoke',
  userText: COMMAND,
  startedAt: now - 4200,
  updatedAt: now - 1000,
  backend: 'nuvro2-fast',
  messages: [
    { id: 'voice_resumable_user', role: 'user', text: COMMAND, origin: 'voice' },
    {
      id: REPLY_ID,
      role: 'assistant',
      text: 'Voice handoff started in Nuvro 2.5.\n\nRead the proof file and prepared the edit.',
      origin: 'voice',
      statusLabel: 'voice handoff running',
      pending: true,
      toolCalls: [
        { id: 'tool_read', label: `Read ${PROOF_PATH}`, done: true },
        { id: 'tool_edit', label: `Edit ${PROOF_PATH}`, done: false },
      ],
    },
  ],
  toolEvents: [
    { type: 'tool', id: 'tool_read', tool: 'Read', status: 'done', args: { path: PROOF_PATH } },
    { type: 'tool', id: 'tool_edit', tool: 'Edit', status: 'pending', args: { path: PROOF_PATH } },
  ],
  filesChanged: [PROOF_PATH],
})
