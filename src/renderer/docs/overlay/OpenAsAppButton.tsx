import { LayoutDashboard } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { answerOrRefuse } from '../../../lib/base/answers'
import type { AppExperience } from '../../../types'
import { AppExperienceView } from '../../apps/screen/AppExperienceView'
import { useWorkbench } from '../../frame'
import { Dialog, EmptyState, IconButton, SectionLoading } from '../../ui'
import type { HeaderActionProps } from './headerAction'

const NOT_READ = 'Could not read this doc as an app.'

/** The document's data blocks as one screen, to be looked at. */
export function OpenAsAppButton({ session }: HeaderActionProps) {
  const [isOpen, setOpen] = useState(false)
  const screen = useRef<HTMLDivElement>(null)
  return (
    <>
      <IconButton size="small" label="Open as app" icon={<LayoutDashboard />} onClick={() => setOpen(true)} />
      <Dialog
        open={isOpen}
        onOpenChange={setOpen}
        size="large"
        firstFocus={screen}
        title="This document as an app"
      >
        <div ref={screen} className="docs-as-app" tabIndex={-1}>
          <DocumentAsApp session={session} />
        </div>
      </Dialog>
    </>
  )
}

function DocumentAsApp({ session }: Pick<HeaderActionProps, 'session'>) {
  const { bridge } = useWorkbench()
  const [answer, setAnswer] = useState<{ ok: boolean; error?: string; experience?: AppExperience | null }>()
  useEffect(() => {
    void answerOrRefuse(async () => {
      // The screen is made from the file.
      await session.flush()
      return bridge.getDocAppExperience(session.state.getState().path)
    }, NOT_READ).then(setAnswer)
  }, [bridge, session])

  if (!answer) return <SectionLoading />
  if (!answer.ok) return <EmptyState isFailure title={answer.error || NOT_READ} />
  if (answer.experience) return <AppExperienceView experience={answer.experience} />
  return (
    <EmptyState title="No live blocks yet">
      Type / on an empty line to add a metric, a chart or a gauge.
    </EmptyState>
  )
}
