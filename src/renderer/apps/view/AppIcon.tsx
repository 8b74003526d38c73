import {
  AudioLines,
  Brain,
  Calendar,
  ChartColumn,
  Clock,
  Contact,
  FlaskConical,
  Globe,
  Inbox,
  Lightbulb,
  List,
  ListChecks,
  type LucideIcon,
  Music,
  Presentation,
  Radar,
  Rocket,
  ShieldCheck,
  Timer,
} from 'lucide-react'
import type { CSSProperties } from 'react'
import type { AppDescriptor } from '../../../types'
import './appIcon.css'

const ICONS = new Map<string | null, LucideIcon>([
  ['audio-lines', AudioLines],
  ['brain', Brain],
  ['calendar', Calendar],
  ['chart-column', ChartColumn],
  ['clock', Clock],
  ['contact', Contact],
  ['flask-conical', FlaskConical],
  ['globe', Globe],
  ['inbox', Inbox],
  ['lightbulb', Lightbulb],
  ['list', List],
  ['list-checks', ListChecks],
  ['music', Music],
  ['presentation', Presentation],
  ['radar', Radar],
  ['rocket', Rocket],
  ['shield-check', ShieldCheck],
  ['timer', Timer],
])

/** An app whose manifest names no known icon shows its initial. */
export function AppIcon({ app: { icon, accent, name } }: { app: AppDescriptor }) {
  const Icon = ICONS.get(icon)
  return (
    <span className="apps-icon" style={{ '--tint': accent ?? undefined } as CSSProperties} aria-hidden>
      {Icon ? <Icon /> : [...name][0]}
    </span>
  )
}
