import { Sparkles } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { AppDescriptor } from '../../../types'
import { useWorkbench } from '../../frame'
import { useKeptText } from '../../keptTexts'
import { AddProjectButton } from '../../projects/AddProjectButton'
import { Spinner, useStableCallback } from '../../ui'
import { useRequest, Warning } from '../useRequest'
import { WordsForm } from './WordsForm'

const EXAMPLES = [
  'a list of books I want to read',
  'gift ideas for friends',
  'jobs I have applied for',
  'recipes to try',
] as const

interface MakeAnAppPanelProps {
  projectPath: string
  onCreated: (app: AppDescriptor) => void
  /** Called only if the person is still here: nobody is pulled back. */
  onMade: (app: AppDescriptor) => void
}

export function MakeAnAppPanel({ projectPath, onCreated, onMade }: MakeAnAppPanelProps) {
  const { bridge } = useWorkbench()
  const [words, setWords] = useKeptText(`new-app:${projectPath}`)
  const [made, setMade] = useState<AppDescriptor>()
  const { isWorking, error, send } = useRequest('Nuvro could not make that app.')
  const tell = useStableCallback(onMade)
  useEffect(() => {
    if (made) tell(made)
  }, [made, tell])

  async function make(request: string) {
    const answer = await send(() =>
      bridge.createLocalApp(projectPath, request).catch(() => ({ ok: false, app: undefined })),
    )
    if (!answer?.app) return
    setWords('')
    onCreated(answer.app)
    setMade(answer.app)
  }

  return (
    <section className="apps-ask apps-make" aria-label="Make an app" data-make-app="">
      <h2>Make an app</h2>
      {projectPath ? (
        <WordsForm
          label="Describe your app"
          icon={<Sparkles />}
          example={EXAMPLES[0]}
          words={words}
          button={{ look: 'primary', children: 'Make it', busy: isWorking, busyLabel: 'Building…' }}
          chips={words ? [] : EXAMPLES}
          onChange={setWords}
          onChip={setWords}
          onSend={make}
        />
      ) : (
        <p className="apps-row">
          Open a project first. <AddProjectButton />
        </p>
      )}
      {isWorking && (
        <p className="apps-row" role="status">
          <Spinner /> Designing your app…
        </p>
      )}
      <Warning>{error}</Warning>
    </section>
  )
}
