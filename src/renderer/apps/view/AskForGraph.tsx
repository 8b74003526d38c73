import { ChartColumn } from 'lucide-react'
import { useState } from 'react'
import type { AppDescriptor, AppExperience } from '../../../types'
import { useWorkbench } from '../../frame'
import { AppExperienceView } from '../screen/AppExperienceView'
import { useRequest, Warning } from '../useRequest'
import { WordsForm } from './WordsForm'

const FOR_CONTACTS = ['contacts by status', 'the ten best fits', 'follow-ups that are due']

/** By connector. An app without one has no data, so the request must contain the numbers. */
const SUGGESTIONS = new Map<string | null, readonly string[]>([
  ['aeo-audit', ['score by domain', 'the weakest signals', 'points still to gain']],
  ['security-audit', ['passing against failing checks', 'blockers and warnings']],
  ['agent-crm', FOR_CONTACTS],
  ['local-crm', FOR_CONTACTS],
  ['nuvro-crm', FOR_CONTACTS],
  [null, ['sign-ups by week: 12, 19, 31, 44']],
])

interface AskForGraphProps {
  app: AppDescriptor
  projectPath?: string
}

export function AskForGraph({ app, projectPath }: AskForGraphProps) {
  const { bridge } = useWorkbench()
  const [words, setWords] = useState('')
  const [chart, setChart] = useState<AppExperience | null>()
  const { isWorking, error, send } = useRequest('Could not make that chart. Try again.')
  const suggestions = SUGGESTIONS.get(app.connector) ?? []

  async function generate(request: string) {
    setWords(request)
    setChart(null)
    const answer = await send(() => bridge.generateAppExperience(app.slug, request, projectPath))
    setChart(answer?.experience)
  }

  return (
    <section className="apps-ask apps-graph-request" aria-label="Ask for any graph">
      <h2>Ask for any graph</h2>
      <WordsForm
        label="Describe a graph"
        icon={<ChartColumn />}
        example={suggestions[0] ?? 'chart my data'}
        words={words}
        button={{ children: 'Generate', busy: isWorking, busyLabel: 'Generating…' }}
        chips={chart ? [] : suggestions}
        onChange={setWords}
        onChip={generate}
        onSend={generate}
      />
      <Warning>{error}</Warning>
      {/* Without callbacks, as a model made the chart from other people's words, and its buttons must not act for
          the person. */}
      {chart && <AppExperienceView experience={chart} />}
    </section>
  )
}
