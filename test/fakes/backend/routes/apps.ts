import { readFileSync } from 'node:fs'
import type { Routes } from '../routing'

const picture = () => readFileSync(new URL('../picture.jpg', import.meta.url), 'base64')

export const routes: Routes = {
  'POST /api/agent/:id/image/generate': () => ({ images: [`data:image/jpeg;base64,${picture()}`] }),
}
