import { useState } from 'react'
import { latestThreadArtifact } from '../../helpers'
import { ArtifactBar } from './ArtifactBar'
import { ArtifactPane } from './ArtifactPane'

const plan = `# A new bed

## Summary
- Two by one metres, by the south wall

## Phase 1: Soil
- [x] Dig
- [ ] Fill in the compost

## Phase 2: Plants
- [ ] Sow the beans
- [ ] Put up the poles`

const artifact = latestThreadArtifact([{ id: 'a', role: 'assistant', text: plan, createdAt: 1 }])

export function PlanReady() {
  const [isCollapsed, setIsCollapsed] = useState(false)
  return (
    <div style={{ display: 'flex', height: 480 }}>
      <div style={{ flex: 1, alignContent: 'end' }}>
        <ArtifactBar
          artifact={artifact}
          paneCollapsed={isCollapsed}
          onView={() => setIsCollapsed(false)}
          onBuild={() => {}}
        />
      </div>
      <ArtifactPane
        artifact={artifact}
        collapsed={isCollapsed}
        onToggle={() => setIsCollapsed(true)}
        onBuild={() => {}}
      />
    </div>
  )
}
