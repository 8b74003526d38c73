import { useState } from 'react'
import type { Attachment } from '../../../types'
import { EnginePicker } from '../../engines'
import { offeredModels } from '../../engines/catalog/offeredModels'
import { normalizeEngineDefaults } from '../../engines/engineDefaults'
import { storyBridge } from '../../gallery/storyBridge'
import { ComposingProvider, createComposing } from './composing'
import { chatDrafts } from './drafts/chatDrafts'
import { Input, type InputProps } from './Input'
import { QueuedMessages } from './QueuedMessages'

const nothing = () => {}
const never = () => new Promise<void>(nothing)

const composing = createComposing({
  bridge: storyBridge({
    listSlashCommands: async () => ({
      ok: true,
      commands: [
        { name: 'review-pr', description: 'READ A PULL REQUEST AND SAY WHAT MATTERS' },
        { name: 'release-notes', description: 'write the notes of a release from its commits' },
      ],
    }),
    readSlashSkill: async () => ({ ok: true, found: false }),
  }),
})
const engine = normalizeEngineDefaults({})
const { models } = offeredModels({ hidden: {}, seen: {}, defaults: engine, now: 0 })

interface ExampleProps extends Partial<InputProps> {
  text?: string
  attachments?: Attachment[]
}

function Example({ text = '', attachments = [], ...props }: ExampleProps) {
  const [conversationKey] = useState(() => {
    const key = `story:${Math.random()}`
    chatDrafts.write(key, { text, attachments })
    return key
  })
  return (
    <ComposingProvider value={composing}>
      <Input
        conversationKey={conversationKey}
        projectPath="/garden"
        engine={engine}
        onSend={never}
        picker={
          <EnginePicker
            engines={[{ id: 'claude', label: 'Claude', ready: true }]}
            models={models}
            speedModes={['standard', 'fast']}
            choice={engine}
            onChange={nothing}
          />
        }
        {...props}
      />
    </ComposingProvider>
  )
}

const file = (name: string, path = `/garden/${name}`): Attachment => ({
  name,
  path,
  mimeType: '',
  sizeBytes: 1,
  source: 'file',
})
const picture =
  'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><rect width="9" height="9" fill="seagreen"/></svg>'
const run = { startedAt: Date.now() - 12_000, isStopping: false, onStop: nothing }
const queued = [{ id: 'm1', text: 'Then water the beds on the south side', attachments: [], options: {} }]

export const Empty = () => <Example />
export const Written = () => (
  <Example text={'Which beds dry out first?\n\nLook at the log of the last three weeks, please.'} />
)
export const Attachments = () => (
  <Example
    text="What do these say?"
    attachments={[
      file('bed.svg', picture),
      file('watering-log-of-the-last-three-weeks.csv'),
      file('plan.pdf'),
    ]}
  />
)
export const Running = () => <Example run={run} />
export const Queued = () => (
  <Example
    run={run}
    text="And mind the tomatoes"
    queue={
      <QueuedMessages queued={queued} isRunning isSendingNow={false} onSendNow={never} onCancel={nothing} />
    }
  />
)
export const LeftOver = () => (
  <Example
    run={run}
    queue={
      <QueuedMessages
        queued={queued.map(message => ({ ...message, isLeftOver: true }))}
        isRunning
        isSendingNow={false}
        onSendNow={never}
        onCancel={nothing}
      />
    }
  />
)
export const ReadOnly = () => (
  <Example
    text="Half a thought"
    lock="Another window is working in this chat. You can write here once it leaves."
  />
)
export const Long = () => (
  <Example text={'The beds on the south side dry out first, so the plan starts there. '.repeat(60)} />
)
