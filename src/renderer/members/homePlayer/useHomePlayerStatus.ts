import { useEffect, useState } from 'react'
import type { HomePlayerStatus } from '../../../types'
import { useWorkbench } from '../../frame'

/** Nothing until it is known, and where this installation has no home player. */
export function useHomePlayerStatus(): HomePlayerStatus | undefined {
  const { bridge } = useWorkbench()
  const [status, setStatus] = useState<HomePlayerStatus>()
  useEffect(() => {
    // What was pushed meanwhile is newer.
    bridge.getHomePlayerStatus().then(
      answer => setStatus(pushed => pushed ?? answer),
      () => {},
    )
    return bridge.onHomePlayerEvent(setStatus)
  }, [bridge])
  return status?.state ? status : undefined
}
