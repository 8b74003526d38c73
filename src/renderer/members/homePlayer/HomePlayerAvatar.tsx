import { House } from 'lucide-react'
import './homePlayerAvatar.css'

export const HomePlayerAvatar = ({ size = 'md' }: { size?: 'sm' | 'card' | 'md' }) => (
  <span className="members-home-avatar" data-home-player-avatar="" data-size={size} aria-hidden="true">
    <House />
  </span>
)
