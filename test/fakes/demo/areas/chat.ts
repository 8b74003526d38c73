/** The chats that somebody who tries the application out finds there. */
import type { Message, Thread, ToolCall } from '../../../../src/types'
import type { DemoArea } from '../area'

export const demo: DemoArea = {
  lay({ project, now, write }) {
    for (const chat of demoChats(project.id, now))
      write(`.tarquen/threads/${project.id}/${chat.id}.json`, chat)
  },
}

const MINUTE = 60_000
const HOUR = 60 * MINUTE

const demoChats = (projectId: string, now: number): Thread[] =>
  [
    chat(
      'watering',
      'Water only the dry beds',
      now - 20 * MINUTE,
      asked('The beds get the same water whether they need it or not. Can the timer look at the soil first?'),
      answered(
        tool('Reading garden/valves.ts'),
        tool('Searching "moisture"'),
        'The sensors already tell how wet each bed is, but the timer never asks them. I changed that.',
        tool('Editing garden/valves.ts'),
        tool('Running npm test'),
        wateringPlan,
      ),
      asked('What happens when it rains?'),
      answered('Nothing is watered then. The beds are looked at again the next morning.'),
    ),
    chat(
      'seeds',
      'Sort the seed list by sowing month',
      now - 5 * HOUR,
      asked('Sort notes/seeds.md by sowing month, please.'),
      answered(
        tool('Reading notes/seeds.md'),
        tool('Editing notes/seeds.md'),
        'Done: broad beans come first now, kale last. Two rows had no month; they stand at the end.',
      ),
    ),
    chat('newsletter', 'Spring newsletter', now - 30 * HOUR, asked('Draft the newsletter for April.'), {
      ...answered('## April in the garden\n\nThe first beds are open, and', '[stopped by user]'),
      turnOutcome: 'stopped',
    }),
  ].map(saved => ({ ...saved, projectId }))

const wateringPlan = `A bed counts as dry below \`0.35\`. The driest one comes first:

\`\`\`ts
/** The beds that need water today. */
export function thirstyBeds(beds: Bed[], limit = 0.35): Bed[] {
  return beds
    .filter(bed => bed.moisture < limit)
    .toSorted((one, other) => one.moisture - other.moisture)
}
\`\`\`

| Bed | Moisture | Minutes |
|:--|--:|--:|
| Tomatoes | 0.21 | 11 |
| Beans | 0.28 | 9 |
| Herbs | 0.47 | – |

The tests pass. The pump makes some noise, so say when six o’clock is too early.`

function chat(id: string, title: string, endedAt: number, ...messages: Message[]): Omit<Thread, 'projectId'> {
  const startedAt = endedAt - messages.length * MINUTE
  return {
    id,
    title,
    backend: 'claude',
    createdAt: startedAt,
    updatedAt: endedAt,
    messages: messages.map((message, index) => ({
      ...message,
      id: `${id}-${index}`,
      createdAt: startedAt + index * MINUTE,
    })),
  }
}

const asked = (text: string): Message => ({ id: '', role: 'user', text, createdAt: 0 })

function answered(...parts: (string | ToolCall)[]): Message {
  const texts = parts.filter(part => typeof part === 'string')
  return {
    id: '',
    role: 'assistant',
    text: texts.join('\n\n'),
    parts: parts.map((part, index) =>
      typeof part === 'string'
        ? { id: `text-${index}`, type: 'text', text: part }
        : { id: part.id!, type: 'tool', tool: part },
    ),
    createdAt: 0,
    turnOutcome: 'done',
    durationMs: 40_000,
  }
}

const tool = (label: string): ToolCall => ({ id: label, label, done: true })
