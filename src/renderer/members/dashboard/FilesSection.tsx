import { useEffect, useState } from 'react'
import type { NuvroFileSummary } from '../../../types'
import { useWorkbench } from '../../frame'
import { Button } from '../../ui'
import { openDeskFile } from '../context/openDeskFile'
import type { TeammateProps } from './TeammateDashboard'

const MOST_FILES = 8

/** What the teammate goes by, such as its mission and its lessons. The person may change all of it. */
export function FilesSection({ projectPath, member: { slug } }: TeammateProps) {
  const workbench = useWorkbench()
  const { bridge } = workbench
  const [files, setFiles] = useState<readonly NuvroFileSummary[]>([])
  useEffect(() => {
    // They are also in the Files panel.
    bridge.listProjectMemberFiles(projectPath, slug).then(setFiles, () => {})
  }, [bridge, projectPath, slug])
  if (files.length === 0) return null
  return (
    <section>
      <h3>Files</h3>
      <div className="members-dashboard-actions">
        {files.slice(0, MOST_FILES).map(({ name, path }) => (
          <Button key={path} size="small" title={path} onClick={() => openDeskFile(workbench, path)}>
            {name}
          </Button>
        ))}
      </div>
    </section>
  )
}
