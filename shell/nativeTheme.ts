/** Whether the system looks light or dark. */
import { EventEmitter } from 'node:events'
import { evaluate } from './evaluate'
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
    const now = (await evaluate(page, `matchMedia('(prefers-color-scheme: dark)').matches`)) === true
    if (now === dark) return
    dark = now
    nativeTheme.emit('updated')
  }),
)
