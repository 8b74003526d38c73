import { Mail } from 'lucide-react'
import type { ReactNode } from 'react'
import { sleep } from '../../../lib/base/async/sleep'
import { useWorkbench } from '../../frame'
import { nuvro } from '../../ui/cards/nuvro'

const calls = [
  { id: '1', status: 'completed', object: 'package.json' },
  { id: '2', status: 'failed', object: 'npm test', detail: '1 test failed\n  greenhouse › waters at dawn' },
  { id: '3', status: 'completed', object: 'src/features/watering/schedule/southBed/valves.ts' },
]
const rows = [
  { id: 'a', cells: ['Tomatoes', 'South', '11 min'], state: 'changed' },
  { id: 'b', cells: ['Basil', 'Window', '4 min'] },
]
const columns = ['Bed', 'Place', 'Water']

export const WIDE_SPECIMENS = ['recordsTable', 'optionCompare']

export const specimens: Record<keyof typeof nuvro, ReactNode> = {
  connectionRows: (
    <nuvro.connectionRows
      visibleLimit={5}
      connections={[
        { id: '1', name: 'Mail', detail: 'anna@example.com', mark: <Mail />, status: 'on' },
        { id: '2', name: 'Calendar', status: 'off', detail: 'Plans your day' },
        { id: '3', name: 'Weather', status: 'connecting' },
        { id: '4', name: 'Shop', status: 'attention', message: 'The password has changed.' },
        { id: '5', name: 'Sensors', status: 'checking' },
        { id: '6', name: 'Radio', status: 'off' },
      ]}
    />
  ),
  loadingActivity: <nuvro.loadingActivity label="Reading the plan" />,
  thinkingTrace: (
    <nuvro.thinkingTrace
      running
      summary="Thinking about water"
      steps={['Looked at the beds', 'Counted valves']}
      defaultExpanded
    />
  ),
  streamingResponse: (
    <nuvro.streamingResponse
      text="The south beds dry out first, so the plan starts there and ends at the window."
      sources={[{ id: '1', title: 'Watering notes' }]}
    />
  ),
  approvalCheckpoint: (
    <nuvro.approvalCheckpoint
      question="When shall I water?"
      choices={[
        { id: 'dawn', title: 'At dawn', detail: 'Less water is lost' },
        { id: 'dusk', title: 'At dusk' },
      ]}
    />
  ),
  toolReceipts: <nuvro.toolReceipts calls={calls} />,
  taskRows: (
    <nuvro.taskRows
      tasks={[
        { id: '1', title: 'Confirm dinner menus', detail: 'Four restaurants replied', status: 'completed' },
        {
          id: '2',
          title: 'Set the seating plan',
          detail: '18 of 24 guests placed',
          status: 'running',
          progress: 0.75,
        },
        { id: '3', title: 'Arrange rides home', detail: 'Waiting on two addresses', status: 'review' },
      ]}
    />
  ),
  agentChat: (
    <nuvro.agentChat
      messages={[
        { id: '1', role: 'user', label: 'You', text: 'Who has not replied about dinner?' },
        {
          id: '2',
          role: 'assistant',
          label: 'Nuvro',
          text: 'Maya and Jonas. Everyone else had confirmed by 4 pm.',
        },
      ]}
    />
  ),
  promptComposer: <nuvro.promptComposer sources={['notes.md']} models={['Nuvro 2.5', 'Codex']} />,
  recommendation: (
    <nuvro.recommendation
      title="Water at dawn"
      detail="It saves a third of the tank."
      confidence="Very sure"
    />
  ),
  contextCards: (
    <nuvro.contextCards
      items={[
        {
          id: '1',
          title: 'notes.md',
          size: '2 KB',
          excerpt: 'South beds first, then the window.',
          source: 'Garden',
        },
      ]}
    />
  ),
  changeReview: <nuvro.changeReview columns={columns} rows={rows} />,
  recordsTable: <nuvro.recordsTable columns={columns} rows={rows} />,
  statusFilter: (
    <nuvro.statusFilter
      items={[
        { id: '1', title: 'Plan the beds', status: 'running' },
        { id: '2', title: 'Order seeds', status: 'completed' },
      ]}
    />
  ),
  workspaceNav: (
    <nuvro.workspaceNav
      workspace="Garden"
      subtitle="3 teammates"
      width="narrow"
      items={[
        { id: '1', label: 'Inbox', count: 4 },
        { id: '2', label: 'Tasks' },
        { id: '3', label: 'Beds', section: 'Places' },
      ]}
    />
  ),
  commandSearch: <nuvro.commandSearch commands={['New chat', 'Open a folder']} width="narrow" />,
  insightCard: (
    <nuvro.insightCard
      insight="You water twice as much as you need."
      metrics={[
        { label: 'Used', value: '84 l' },
        { label: 'Needed', value: '41 l' },
      ]}
      action="Show why"
    />
  ),
  codeArtifact: <CodeSpecimen />,
  propertyInspector: (
    <nuvro.propertyInspector
      title="Bed"
      layouts={['Rows', 'Grid']}
      fields={[
        { id: 'w', label: 'Width', value: 120 },
        { id: 'l', label: 'Length', value: 300 },
      ]}
    />
  ),
  selectionActions: (
    <nuvro.selectionActions
      text="Water the beds in the morning, before the sun is up."
      selection="before the sun is up"
      actions={['Shorten', 'Rewrite']}
    />
  ),
  failureNotice: (
    <nuvro.failureNotice
      headline="Watering stopped"
      body="The tank ran dry."
      nextStep="Fill the tank first."
      stoppedAt="06:12"
      facts={[{ label: 'Beds done', value: 3 }]}
      doneHeadline="Watering is done"
      doneBody="All beds have had water."
      onRetry={() => sleep(800)}
    />
  ),
  emptyStart: (
    <nuvro.emptyStart
      headline="Nothing on the board"
      body="Say what you want done, and a teammate starts."
      examples={['Plan the beds', 'Order seeds']}
      onStart={() => true}
    />
  ),
  longWait: (
    <nuvro.longWait
      verbs={['Reading your files', 'Planning the beds', 'Writing it down']}
      body="This takes a few minutes. You can go on working."
      stoppedBody="Nothing has been changed."
      startedAt="14:32"
    />
  ),
  quickCapture: (
    <nuvro.quickCapture
      title="A thought"
      thoughts={[{ id: 'x', text: 'Ask about compost', keptAt: '09:10' }]}
    />
  ),
  undoBar: (
    <nuvro.undoBar
      title="Inbox"
      items={[
        { id: '1', title: 'Seed catalogue' },
        { id: '2', title: 'Water bill' },
      ]}
    />
  ),
  optionCompare: (
    <nuvro.optionCompare
      title="Which tank?"
      selectedID="b"
      options={[
        {
          id: 'a',
          title: 'Small',
          datum: '200 l',
          facts: [
            { label: 'Days', value: 3 },
            { label: 'Colour', value: 'green' },
          ],
        },
        {
          id: 'b',
          title: 'Large',
          datum: '500 l',
          facts: [
            { label: 'Days', value: 8 },
            { label: 'Colour', value: 'green' },
          ],
        },
      ]}
    />
  ),
}

function CodeSpecimen() {
  const { bridge } = useWorkbench()
  return (
    <nuvro.codeArtifact
      filename="water.ts"
      language="TypeScript"
      code={'export const minutes = 11\n\nopen(valve)'}
      copyText={bridge.copyText}
    />
  )
}
