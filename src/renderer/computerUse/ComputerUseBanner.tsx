import { useState } from 'react'
import { Button } from '../ui'
import './computerUseBanner.css'
import { useComputerUseStatus } from './computerUseStatus'

export function ComputerUseBanner() {
  const { api, status, setStatus } = useComputerUseStatus()
  if (!status?.active) return null

  async function stop() {
    await api.stop()
    setStatus(held => held && { ...held, active: false })
  }

  return (
    <div className="computer-use-banner" role="status" data-computer-use-banner="true">
      <p>
        <strong>Nuvro is using your computer</strong> <span>Press Esc or Stop to take back control.</span>
      </p>
      <StopButton stop={stop} />
    </div>
  )
}

function StopButton({ stop }: { stop: () => Promise<void> }) {
  const [isStopping, setIsStopping] = useState(false)
  function press() {
    setIsStopping(true)
    stop().catch(() => setIsStopping(false))
  }
  return (
    <Button look="danger" size="small" data-computer-use-stop="true" disabled={isStopping} onClick={press}>
      {isStopping ? 'Stopping…' : 'Stop'}
    </Button>
  )
}
