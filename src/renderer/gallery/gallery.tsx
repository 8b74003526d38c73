/**
 * Components alone, for who builds them: `npx vite`, then /gallery.html. A file `Something.story.tsx` beside a component
 * exports one component for each state worth looking at. For pictures: `?story=ui/Button&theme=dark` shows one story
 * and nothing else.
 */
import { type ComponentType, useState } from 'react'
import { createRoot } from 'react-dom/client'
import '../look/theme.css'
import type { Workbench } from '../frame'
import { WorkbenchProvider } from '../frame/workbench/useWorkbench'
import { applyThemePreference } from '../look/theme'
import { Button, TooltipProvider } from '../ui'
import './gallery.css'
import { storyBridge } from './storyBridge'

type Examples = Record<string, ComponentType>

const stories = Object.entries(import.meta.glob<Examples>('../**/*.story.tsx', { eager: true })).map(
  ([file, examples]) => ({ name: file.replace(/^\.\.\/|\.story\.tsx$/g, ''), examples }),
)
const asked = new URLSearchParams(location.search)

function Gallery() {
  const [dark, setDark] = useState(() => document.documentElement.dataset.theme === 'dark')
  const [shown, setShown] = useState(() => location.hash.slice(1) || stories[0]?.name)
  return (
    <div className="gallery">
      <nav aria-label="Stories">
        {stories.map(({ name }) => (
          <a
            key={name}
            href={`#${name}`}
            aria-current={name === shown ? 'page' : undefined}
            onClick={() => setShown(name)}
          >
            {name}
          </a>
        ))}
        <Button
          size="small"
          onClick={() => {
            applyThemePreference(dark ? 'light' : 'dark')
            setDark(!dark)
          }}
        >
          {dark ? 'Light' : 'Dark'}
        </Button>
      </nav>
      <Story name={shown} />
    </div>
  )
}

function Story({ name }: { name: string | undefined }) {
  const story = stories.find(each => each.name === name)
  if (!story) return <main>There is no story “{name}”.</main>
  return (
    <main>
      {Object.entries(story.examples).map(([title, Example]) => (
        <section key={title}>
          <h2>{title}</h2>
          <Example />
        </section>
      ))}
    </main>
  )
}

const theme = asked.get('theme')
applyThemePreference(theme === 'light' || theme === 'dark' ? theme : undefined)
const story = asked.get('story')
createRoot(document.getElementById('root')!).render(
  <WorkbenchProvider value={{ bridge: storyBridge() } as Workbench}>
    <TooltipProvider>{story ? <Story name={story} /> : <Gallery />}</TooltipProvider>
  </WorkbenchProvider>,
)
