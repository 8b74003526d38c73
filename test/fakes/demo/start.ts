import { fileURLToPath } from 'node:url'
import { demoAreas, type Settings } from './area'
import { layDemoHome } from './home'

const fakes = fileURLToPath(new URL('..', import.meta.url))

/** Starts the stand-ins in this process and answers the settings under which the application finds them all. */
export async function startDemo(home: string): Promise<Settings> {
  layDemoHome(home)
  const settings = await Promise.all(demoAreas.map(({ start }) => start?.({ home, fakes })))
  return Object.assign({ HOME: home, USERPROFILE: home }, ...settings)
}
