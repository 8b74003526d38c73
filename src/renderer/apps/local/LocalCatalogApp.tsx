import { CircleAlert } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { Bridge } from '../../../../bridge/page'
import { answerOrRefuse } from '../../../lib/base/answers'
import type { LocalAppRow, LocalAppSchema, Result } from '../../../types'
import { useWorkbench } from '../../frame'
import { Button, EmptyState, SectionLoading, useStableCallback } from '../../ui'
import { ArchiveFilters } from '../ArchiveFilters'
import type { AppScreenProps } from '../builtInApps'
import { Entry, type EntryChange } from './Entry'
import { EntryForm } from './EntryForm'

export interface LocalAppProps {
  bridge: Pick<Bridge, 'getLocalApp' | 'mutateLocalApp'>
  slug: string
  projectPath: string
}

export const LocalCatalogApp = ({ app: { slug }, projectPath = '' }: AppScreenProps) => (
  <LocalApp bridge={useWorkbench().bridge} slug={slug} projectPath={projectPath} />
)

/** A list app that the person has made. Every answer contains all entries, so the screen always matches the disk. */
export function LocalApp({ bridge, slug, projectPath }: LocalAppProps) {
  const [data, setData] = useState<Result<{ schema?: LocalAppSchema; rows?: LocalAppRow[] }>>()
  const [showsArchived, setShowsArchived] = useState(false)
  const read = useStableCallback(async () =>
    setData(await answerOrRefuse(() => bridge.getLocalApp(projectPath, slug))),
  )
  useEffect(() => void read(), [read])

  async function change(wanted: EntryChange): Promise<Result> {
    const answer = await bridge.mutateLocalApp({ projectPath, slug, ...wanted })
    if (answer.ok) setData(known => ({ ...known, ...answer }))
    if (answer.ok && wanted.op === 'add') setShowsArchived(false)
    return answer
  }

  if (!data) return <SectionLoading />
  const { schema, rows = [] } = data
  if (!schema)
    return (
      <EmptyState
        isFailure
        icon={<CircleAlert />}
        title={data.error ?? 'This app could not be opened.'}
        action={<Button onClick={read}>Try again</Button>}
      />
    )
  const keptAs = `entry:${projectPath}:${slug}:`
  const shown = rows.filter(({ archived = false }) => archived === showsArchived).reverse()
  return (
    <div className="apps-page" data-narrow="" data-local-app={slug}>
      <div className="apps-screen-header">
        <h2>{schema.title}</h2>
      </div>
      <EntryForm
        keptAs={`${keptAs}new`}
        fields={schema.fields}
        onSave={values => change({ op: 'add', values })}
      />
      <ArchiveFilters
        label="Entry filters"
        currentLabel="Entries"
        entries={rows}
        showsArchived={showsArchived}
        onChange={setShowsArchived}
      />
      {shown.length === 0 && (
        <p className="apps-empty">
          {showsArchived ? 'Nothing is archived.' : 'No entries yet. Add the first one above.'}
        </p>
      )}
      <ul className="apps-entries">
        {shown.map(row => (
          <Entry
            key={row.id}
            keptAs={keptAs + row.id}
            schema={schema}
            row={row}
            onChange={wanted => change({ ...wanted, id: row.id })}
          />
        ))}
      </ul>
    </div>
  )
}
