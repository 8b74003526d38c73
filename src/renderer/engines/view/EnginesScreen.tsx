import { useEffect, useState } from 'react'
import type { AcpConnectionStatus } from '../../../types'
import { useActiveProject, useWorkbench } from '../../frame'
import { EnginesView } from './EnginesView'
import { createEngineTests } from './engineTests'

/** The engines as they are connected in the active project. */
export function EnginesScreen() {
  const projectPath = useActiveProject()?.path
  return <ProjectEngines key={projectPath} projectPath={projectPath} />
}

function ProjectEngines({ projectPath }: { projectPath: string | undefined }) {
  const { bridge } = useWorkbench()
  const [status, setStatus] = useState<AcpConnectionStatus>()
  const [tests] = useState(() => createEngineTests({ bridge, onStatus: setStatus }))
  useEffect(() => {
    bridge.getAcpConnectionStatus(projectPath).then(
      // A refresh that was quicker knows better.
      first => setStatus(known => known ?? first),
      // Refresh asks again, and tells why it fails.
      () => {},
    )
  }, [bridge, projectPath])
  return <EnginesView tests={tests} status={status} projectPath={projectPath} />
}
