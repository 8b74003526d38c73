import { useEffect, useState } from 'react'
import type { AppDescriptor, AppScreenAnswer } from '../../../../../types'
import { LocalApp } from '../../../../apps/local/LocalCatalogApp'
import { AppExperienceView } from '../../../../apps/screen/AppExperienceView'
import { Button } from '../../../../ui'
import type { SurfaceHost } from '../../surface'

interface AppProps extends Pick<SurfaceHost, 'bridge' | 'projectPath'> {
  slug: string
}

const NOT_LISTED = 'Could not load project apps.'

/** A built-in app fills a window of its own. */
const canBeEmbedded = ({ native }: AppDescriptor) => !native

const takeFocus = (picker: HTMLElement | null) => picker?.focus()

export function AppBlockPicker({
  onPick,
  onClose,
  ...app
}: AppProps & { onPick: (slug: string) => void; onClose: () => void }) {
  const { bridge, projectPath, slug } = app
  const [{ apps, error }, setListed] = useState<{ apps?: AppDescriptor[]; error?: string }>({})
  useEffect(() => {
    if (!projectPath) return setListed({ error: 'Open this note in a project to use its apps.' })
    bridge.listApps(projectPath).then(
      answer => setListed(answer.ok ? { apps: answer.apps.filter(canBeEmbedded) } : { error: NOT_LISTED }),
      () => setListed({ error: NOT_LISTED }),
    )
  }, [bridge, projectPath])
  const chosen = apps?.find(each => each.slug === slug)

  function content() {
    if (error) return <p role="alert">{error}</p>
    if (!apps) return <p role="status">Loading apps…</p>
    if (slug && !chosen) return <p role="status">This app is unavailable in this project.</p>
    if (apps.length === 0) return <p role="status">No apps available to embed.</p>
    if (chosen?.render === 'local' && projectPath)
      return <LocalApp key={slug} bridge={bridge} slug={slug} projectPath={projectPath} />
    return slug && <AppBlockExperienceView key={slug} {...app} />
  }

  return (
    <section className="docs-app-panel" aria-label="Embedded Nuvro app">
      <header>
        {apps?.length ? (
          <select
            ref={takeFocus}
            className="apps-input"
            aria-label="Choose a Nuvro app"
            value={chosen ? slug : ''}
            onChange={event => onPick(event.target.value)}
          >
            <option value="" disabled>
              Choose an app
            </option>
            {apps.map(each => (
              <option key={each.slug} value={each.slug}>
                {each.name}
              </option>
            ))}
          </select>
        ) : null}
        <Button look="quiet" onClick={onClose}>
          Close
        </Button>
      </header>
      {content()}
    </section>
  )
}

function AppBlockExperienceView({ bridge, projectPath, slug }: AppProps) {
  const [answer, setAnswer] = useState<AppScreenAnswer>()
  useEffect(() => {
    const failed = { ok: false, experience: null, error: 'Could not load this app.' }
    bridge.getAppExperience(slug, projectPath).then(setAnswer, () => setAnswer(failed))
  }, [bridge, projectPath, slug])

  if (!answer) return <p role="status">Loading app…</p>
  if (!answer.ok || !answer.experience)
    return <p role="status">{answer.error || 'This app has no inline view.'}</p>
  return (
    <>
      {answer.source?.endsWith('-seed') && <p role="status">Sample data</p>}
      <AppExperienceView experience={answer.experience} />
    </>
  )
}
