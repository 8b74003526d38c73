/** Whether the system looks light or dark. */
import { EventEmitter } from 'node:events'
import { beforeReady } from './startEngine'
import { watchSystem } from './systemWatch'

let dark = false

class NativeTheme extends EventEmitter<{ updated: [] }> {
  get shouldUseDarkColors(): boolean {
    return dark
  }
}

export const nativeTheme = new NativeTheme()

beforeReady(engine =>
  watchSystem(engine, async page => {
    const expression = `matchMedia('(prefers-color-scheme: dark)').matches`
    const { result } = await page.send('Runtime.evaluate', { expression })
    if (result.value === dark) return
    dark = result.value
    nativeTheme.emit('updated')
  }),
)
