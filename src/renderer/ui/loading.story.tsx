import { useState } from 'react'
import { LoadingScene, SectionLoading } from '.'

export const Scenes = () => {
  const [now] = useState(Date.now)
  return (
    <div className="gallery-row">
      <LoadingScene title="Waking your computer" />
      <LoadingScene title="Waking your computer" startedAt={now - 65_000} />
      <LoadingScene title="Waking your computer" compact />
    </div>
  )
}
export const Full = () => (
  <div style={{ height: 320 }}>
    <LoadingScene title="Starting" full />
  </div>
)
export const Section = () => <SectionLoading />
