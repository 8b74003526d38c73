import type { DemoArea } from '../area'

/** A line from a terminal waits for Scout, and opens the chat with it. */
export const demo: DemoArea = {
  lay({ now, write }) {
    const line = {
      at: new Date(now - 3_600_000).toISOString(),
      text: 'The soil samples are back: pH 6.4 in every bed.',
    }
    write('garden/nuvro/team/scout/chat-inbox.jsonl', `${JSON.stringify(line)}\n`)
  },
}
