/** The two tools with which a teammate hands work to another, as an engine's tool server lists them. */

const text = (description: string) => ({ type: 'string', description }) as const

export const TEAM_TOOLS = [
  {
    name: 'team_handoff',
    description:
      'Hand one self-contained piece of work to another teammate in this project. The teammate starts on it right away, on its own engine, in the background; its result is posted back in your chat. Write the ask so it can be done with nothing else added.',
    inputSchema: {
      type: 'object' as const,
      properties: {
        to: text('The teammate to hand the work to, by its team name, for example "browser-dev".'),
        ask: text('What they should do and what counts as done, self-contained.'),
        from: text('Your own team name. Only needed when the app cannot tell which teammate chat you are.'),
        project_path: text('The project folder. Only needed when the app cannot tell from your chat.'),
      },
      required: ['to', 'ask'],
    },
  },
  {
    name: 'team_handoff_status',
    description: 'Check a handoff you made: running, done, or failed, with the result.',
    inputSchema: {
      type: 'object' as const,
      properties: {
        id: text('The handoff id team_handoff returned.'),
        project_path: text('The project folder, when the app cannot tell from your chat.'),
      },
      required: ['id'],
    },
  },
]

export const TEAM_TOOL_NAMES: ReadonlySet<string> = new Set(TEAM_TOOLS.map(({ name }) => name))
