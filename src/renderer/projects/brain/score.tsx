import type { CSSProperties } from 'react'
import { type BrainDimension, scoreLevel } from './brainHealth'

export const BrainScoreDial = ({ score }: { score: number }) => (
  <div
    className="projects-brain-dial"
    role="img"
    aria-label={`Project brain score ${score}`}
    data-level={scoreLevel(score)}
    style={{ '--filled': `${score * 3.6}deg` } as CSSProperties}
  >
    {score}
  </div>
)

export const BrainDimensionBar = ({
  label,
  score,
  signal,
  evidence,
  penalty,
  recommendation,
}: BrainDimension) => (
  <div
    className="projects-brain-dimension"
    data-level={scoreLevel(score)}
    title={`${signal}\nEvidence: ${evidence}\nPenalty: ${penalty}\nNext: ${recommendation}`}
  >
    <span>{label}</span>
    <span>{score}</span>
    <div>
      <div style={{ width: `${score}%` }} />
    </div>
    <small>{evidence}</small>
  </div>
)
