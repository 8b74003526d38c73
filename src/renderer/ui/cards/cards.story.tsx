import { Mail } from 'lucide-react'
import { nuvro } from './nuvro'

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

export const Waiting = () => (
  <div className="gallery-kit">
    <nuvro.loadingActivity />
    <nuvro.loadingActivity label="Reading the plan" activityVariant="dots" density="quiet" />
    <nuvro.longWait
      verbs={['Reading your files', 'Planning the beds', 'Writing it down']}
      body="This takes a few minutes. You can go on working."
      stoppedBody="Nothing has been changed."
      startedAt="14:32"
    />
    <nuvro.thinkingTrace
      running
      summary="Thinking about water"
      steps={['Looked at the beds', 'Counted valves']}
      defaultExpanded
    />
    <nuvro.streamingResponse
      text="The south beds dry out first, so the plan starts there and ends at the window."
      sources={[{ id: '1', title: 'Watering notes' }]}
    />
  </div>
)

export const Deciding = () => (
  <div className="gallery-kit">
    <nuvro.approvalCheckpoint
      question="When shall I water?"
      choices={[
        { id: 'dawn', title: 'At dawn', detail: 'Less water is lost' },
        { id: 'dusk', title: 'At dusk' },
      ]}
    />
    <nuvro.recommendation
      title="Water at dawn"
      detail="It saves a third of the tank."
      confidence="Very sure"
    />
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
    <nuvro.insightCard
      insight="You water twice as much as you need."
      metrics={[
        { label: 'Used', value: '84 l' },
        { label: 'Needed', value: '41 l' },
      ]}
      action="Show why"
    />
  </div>
)

export const Work = () => (
  <div className="gallery-kit">
    <nuvro.toolReceipts calls={calls} />
    <nuvro.toolReceipts calls={[{ id: '4', status: 'running', object: 'the watering plan' }]} />
    <nuvro.taskRows
      tasks={[
        { id: '1', title: 'Plan the beds', status: 'running', progress: 0.4, detail: 'Three of eight' },
        { id: '2', title: 'Order seeds', status: 'completed', selected: true },
        { id: '3', title: 'Fix the valve', status: 'failed' },
        { id: '4', title: 'Ask the neighbour', status: 'review' },
      ]}
    />
    <nuvro.statusFilter
      items={[
        { id: '1', title: 'Plan the beds', status: 'running' },
        { id: '2', title: 'Order seeds', status: 'completed' },
      ]}
    />
    <nuvro.recordsTable columns={columns} rows={rows} />
    <nuvro.changeReview columns={columns} rows={rows} />
    <nuvro.codeArtifact
      filename="water.ts"
      language="TypeScript"
      code={'export const minutes = 11\n\nopen(valve)'}
    />
  </div>
)

export const Talking = () => (
  <div className="gallery-kit">
    <nuvro.agentChat
      messages={[
        { id: '1', role: 'user', label: 'You', text: 'Is the tank full?' },
        { id: '2', role: 'assistant', label: 'Nuvro', text: 'Almost: 460 of 500 litres.' },
      ]}
    />
    <nuvro.promptComposer sources={['notes.md']} models={['Nuvro 2.5', 'Codex']} />
    <nuvro.selectionActions
      text="Water the beds in the morning, before the sun is up."
      selection="before the sun is up"
      actions={['Shorten', 'Rewrite']}
    />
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
  </div>
)

export const Starting = () => (
  <div className="gallery-kit">
    <nuvro.emptyStart
      headline="Nothing on the board"
      body="Say what you want done, and a teammate starts."
      examples={['Plan the beds', 'Order seeds']}
      onStart={() => true}
    />
    <nuvro.failureNotice
      headline="Watering stopped"
      body="The tank ran dry."
      nextStep="Fill the tank first."
      stoppedAt="06:12"
      facts={[{ label: 'Beds done', value: 3 }]}
      doneHeadline="Watering is done"
      doneBody="All beds have had water."
      onRetry={() => new Promise(done => setTimeout(done, 800))}
    />
    <nuvro.quickCapture
      title="A thought"
      thoughts={[{ id: 'x', text: 'Ask about compost', keptAt: '09:10' }]}
    />
    <nuvro.undoBar
      title="Inbox"
      items={[
        { id: '1', title: 'Seed catalogue' },
        { id: '2', title: 'Water bill' },
      ]}
    />
  </div>
)

export const Around = () => (
  <div className="gallery-kit">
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
    <nuvro.commandSearch commands={['New chat', 'Open a folder']} width="narrow" />
    <nuvro.propertyInspector
      title="Bed"
      layouts={['Rows', 'Grid']}
      fields={[
        { id: 'w', label: 'Width', value: 120 },
        { id: 'l', label: 'Length', value: 300 },
      ]}
    />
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
  </div>
)
