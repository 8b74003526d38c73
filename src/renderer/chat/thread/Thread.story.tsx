import type { Message, ToolCall } from '../../../types'
import { StoryChat } from './storyChat'
import { ThreadView } from './ThreadView'

const asked = (text: string, more: Partial<Message> = {}): Message => ({
  id: `question ${text}`,
  role: 'user',
  text,
  createdAt: Date.now() - 90_000,
  ...more,
})

const answered = (text: string, more: Partial<Message> = {}): Message => ({
  id: `answer ${text.slice(0, 20)}`,
  role: 'assistant',
  text,
  createdAt: Date.now() - 60_000,
  ...more,
})

const tools = (...calls: (Partial<ToolCall> & { label: string })[]) =>
  calls.map(call => ({
    type: 'tool' as const,
    id: call.label,
    tool: { id: call.label, done: true, ...call },
  }))

const text = (words: string) => ({ type: 'text' as const, id: words, text: words })

const longAnswer = `The south beds dry out first, so the plan starts there. Each valve opens for **eleven minutes** in the morning, and the last one waits until the tank has refilled.

## How the times are chosen

The soil sensor answers with a share between 0 and 1. Below \`0.35\` a bed counts as dry:

\`\`\`ts
interface Bed {
  name: string
  moisture: number // share of water in the soil
}

/** The beds that need water today, the driest first. */
export function thirstyBeds(beds: Bed[], limit = 0.35): Bed[] {
  return beds
    .filter(bed => bed.moisture < limit)
    .toSorted((one, other) => one.moisture - other.moisture)
}
\`\`\`

| Bed | Moisture | Minutes | When |
|:--|--:|--:|:--|
| Tomatoes | 0.21 | 11 | 06:00 |
| Beans | 0.28 | 9 | 06:15 |
| Herbs | 0.47 | – | not today |

What changes for you:

1. The timer in \`garden/valves.ts\` reads this list every morning.
2. When the tank runs low, the last bed waits:
   - up to two hours,
   - then it is skipped and you get a note.
3. Nothing is watered while it rains.

> The pump makes some noise. If six o’clock is too early, say so.

The whole schedule is in [the watering plan](notes/watering.md).`

const Screen = ({ children }: { children: React.ReactNode }) => (
  <div
    className="story-screen"
    style={{ display: 'flex', height: 'calc(100vh - 2px)', border: '1px solid var(--line)' }}
  >
    {children}
  </div>
)

export const NewChat = () => (
  <Screen>
    <StoryChat messages={[]}>{chat => <ThreadView {...chat} />}</StoryChat>
  </Screen>
)

export const LongAnswer = () => (
  <Screen>
    <StoryChat
      messages={[
        asked('When should the valves open in the raised beds? Look at last week’s readings first.'),
        answered(longAnswer, {
          parts: [
            ...tools(
              { label: 'Reading garden/readings.csv' },
              { label: 'Reading garden/valves.ts' },
              { label: 'Searching "moisture"' },
            ),
            text(longAnswer),
          ],
        }),
      ]}
    >
      {chat => <ThreadView {...chat} />}
    </StoryChat>
  </Screen>
)

export const Running = () => (
  <Screen>
    <StoryChat
      messages={[
        asked('Which beds are dry today?'),
        answered('Tomatoes and beans. The herbs have had enough.'),
      ]}
      running={{
        question: 'Then change the timer, and run the tests.',
        events: [
          { type: 'thinking_delta', index: 0, content: 'The timer lives in valves.ts.' },
          { type: 'text_delta', index: 1, content: 'I’ll look at the timer first, then change it.' },
          {
            type: 'assistant_blocks',
            blocks: [
              { type: 'tool_use', id: '1', tool: 'Reading', input: {} },
              { type: 'tool_use', id: '2', tool: 'Searching', input: {} },
            ],
          },
          {
            type: 'tool_results',
            results: [
              { type: 'tool_result', tool_use_id: '1', content: '' },
              { type: 'tool_result', tool_use_id: '2', content: '' },
            ],
          },
          { type: 'text_delta', index: 2, content: 'The timer is set in one place. Now the **tests**' },
          {
            type: 'assistant_blocks',
            blocks: [{ type: 'tool_use', id: '3', tool: 'Running npm test', input: {} }],
          },
        ],
      }}
    >
      {chat => <ThreadView {...chat} />}
    </StoryChat>
  </Screen>
)

export const Failed = () => (
  <Screen>
    <StoryChat
      messages={[
        asked('Water the beans for nine minutes.'),
        answered('Claude Code needs you to sign in again. Run `claude` in a terminal, then try again.', {
          turnOutcome: 'failed',
        }),
      ]}
    >
      {chat => <ThreadView {...chat} />}
    </StoryChat>
  </Screen>
)

export const CutOff = () => (
  <Screen>
    <StoryChat
      messages={[
        asked('Write the plan for March.'),
        answered('The first week is for the soil.\n\n[stopped by user]', { turnOutcome: 'stopped' }),
        asked('Go on.'),
        answered(
          'The second week is for the seeds.\n\n[interrupted: app refreshed while this turn was running. Retry to continue.]',
          {
            receipt: {
              schema: 'tarquen.interrupted_turn_receipt.v1',
              status: 'interrupted',
              prompt: 'Go on.',
            },
          },
        ),
      ]}
    >
      {chat => <ThreadView {...chat} />}
    </StoryChat>
  </Screen>
)

export const Asking = () => (
  <Screen>
    <StoryChat
      messages={[
        asked('Plan the new bed.', {
          attachments: [
            {
              path: '/garden/beds.pdf',
              name: 'beds.pdf',
              mimeType: 'application/pdf',
              sizeBytes: 48_000,
              source: 'file',
            },
          ],
        }),
        answered('', {
          parts: [
            ...tools({
              label: 'Proposing a plan',
              plan: '1. Dig a bed of two by one metres.\n2. Fill it with compost.\n3. Plant the beans in May.',
            }),
            ...tools({
              label: 'Asking: Where?',
              choices: [
                {
                  question: 'Where should the bed be?',
                  header: 'Place',
                  multiSelect: false,
                  options: [
                    { label: 'By the south wall', description: 'Warm, but it dries out fast.' },
                    { label: 'Beside the tank', description: 'Short hoses, some shade.' },
                  ],
                },
              ],
            }),
            ...tools({
              label: 'Running nuvro engine ask',
              startedAt: 1_000,
              endedAt: 43_000,
              handoff: {
                caller: 'Claude',
                engines: ['Codex'],
                kind: 'ask',
                task: 'Check the hose lengths.',
                received: true,
                response: 'Both fit.',
              },
            }),
          ],
          serverOptions: [
            { id: '1', label: 'Show me a sketch', message: 'Show me a sketch' },
            { id: '2', label: 'Order the compost', message: 'Order the compost' },
          ],
          receipt: {
            schema: 'tarquen.nuvro2.turn_receipt.v1',
            model: 'Nuvro 2',
            latency_ms: 42_000,
            files_changed: ['garden/beds.md'],
            patch: '+A new bed by the south wall\n-No new beds this year',
            expectation: { level: 'ok', label: 'Checked' },
          },
        }),
      ]}
    >
      {chat => <ThreadView {...chat} />}
    </StoryChat>
  </Screen>
)

export const Unreadable = () => (
  <Screen>
    <StoryChat>{chat => <ThreadView {...chat} />}</StoryChat>
  </Screen>
)
