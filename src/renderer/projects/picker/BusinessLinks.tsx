import { Link, Unlink } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useStore } from 'zustand'
import { answerOrRefuse } from '../../../lib/base/answers'
import { capitalizeLabel } from '../../../lib/base/text/capitalizeLabel'
import type { LocalBusinessList, Result } from '../../../types'
import { useWorkbench } from '../../frame'
import { Choice } from './Choice'

const STANDING = {
  authorized: 'Connected',
  different_account: 'Connected by another account',
  membership_changed: 'No longer your business',
  membership_unknown: 'Not checked',
}

/** The other way to the cloud: the open project stays a folder, and may publish into one business. */
export function BusinessLinks() {
  const { bridge, navigation, projects } = useWorkbench()
  const project = projects.find(useStore(navigation.state, ({ place }) => place.projectId))
  const projectId = project?.path && project.kind !== 'cloud' ? project.id : ''
  const [known, setKnown] = useState<LocalBusinessList>()
  const [isBusy, setBusy] = useState(false)
  const [failure, setFailure] = useState<string>()

  useEffect(() => {
    // The list above tells when the cloud can't be reached.
    if (projectId) bridge.listLocalBusinesses().then(setKnown, () => {})
  }, [bridge, projectId])

  async function change(work: Promise<Result>): Promise<void> {
    setBusy(true)
    const { error } = await answerOrRefuse(() =>
      work.finally(() => Promise.all([bridge.listLocalBusinesses().then(setKnown), projects.load()])),
    )
    setFailure(error)
    setBusy(false)
  }

  const own = known?.bindings.find(row => row.projectId === projectId)
  const offered = own ? [] : (known?.businesses ?? [])
  if (!projectId || (!own && offered.length === 0)) return null
  return (
    <section aria-label="Business connection">
      <h3>Let {project?.name} publish to a business</h3>
      {own && (
        <Choice
          icon={<Unlink />}
          name={`Disconnect ${own.status === 'different_account' ? 'the business' : own.binding.name}`}
          detail={STANDING[own.status]}
          disabled={isBusy}
          onClick={() => change(bridge.unlinkLocalBusiness({ projectId }))}
        />
      )}
      {offered.map(({ businessId, name, role }) => (
        <Choice
          key={businessId}
          icon={<Link />}
          name={`Connect to ${name}`}
          detail={capitalizeLabel(role ?? '')}
          disabled={isBusy}
          onClick={() => change(bridge.linkLocalBusiness({ projectId, businessId }))}
        />
      ))}
      {failure && <p role="alert">{failure}</p>}
    </section>
  )
}
