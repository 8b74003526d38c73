/** The tool with which an agent controls the app beside its chat, also as a command line. */

const ACTIONS = ['open', 'read', 'click', 'fill', 'scroll']

const text = (description: string) => ({ type: 'string', description })

export const APP_PANE_TOOL = {
  name: 'app_panel',
  description:
    'Control the Nuvro app beside this conversation. Use the pane ID supplied in this turn. Open the catalog or an app by name, read its visible controls, fill a field, click a control or scroll. Read again after a change. Control references belong to this pane and app only.',
  inputSchema: {
    type: 'object',
    properties: {
      pane: text('Pane ID from the current chat context.'),
      action: { type: 'string', enum: ACTIONS },
      app: text('Catalog app name or slug for open. Omit to show all apps.'),
      ref: text('Control reference from the last read, or an exact unambiguous control label.'),
      text: text('Field text or select option for fill.'),
      direction: { type: 'string', enum: ['up', 'down'] },
    },
    required: ['action', 'pane'],
    additionalProperties: false,
  },
}

/** Turns the words after `app` into a call, or throws the usage. */
export function appPaneCli([pane, action = '', ...words]: string[]) {
  if (!pane || !ACTIONS.includes(action))
    throw new Error('Usage: app <pane> open [app] | read | click <ref> | fill <ref> <text> | scroll up|down')
  const [first, ...rest] = words
  const more = {
    open: { app: words.join(' ') || undefined },
    click: { ref: first },
    fill: { ref: first, text: rest.join(' ') },
    scroll: { direction: first },
  }[action]
  return { name: APP_PANE_TOOL.name, args: { pane, action, ...more } }
}
