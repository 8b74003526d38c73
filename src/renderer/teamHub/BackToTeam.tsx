import { Users } from 'lucide-react'
import { useStore } from 'zustand'
import { useWorkbench } from '../frame'
import { Button } from '../ui'
import './backToTeam.css'

/** In the top bar of a chat that was opened from the hub. */
export function BackToTeam() {
  const { navigation } = useWorkbench()
  const cameFromHub = useStore(
    navigation.state,
    ({ place, back }) => place.mainView === 'chat' && back.at(-1)?.mainView === 'teamHub',
  )
  if (!cameFromHub) return null
  return (
    <span className="team-hub-back" data-chrome-tab="back-to-team">
      <Button
        look="quiet"
        size="small"
        title="Back to Team"
        aria-label="Back to Team"
        icon={<Users />}
        onClick={navigation.goBack}
      >
        Back to Team
      </Button>
    </span>
  )
}
