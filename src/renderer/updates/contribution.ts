import type { Contribution } from '../frame'
import { UpdatePrompt } from './UpdatePrompt'

export const contribution: Contribution = {
  overlays: [UpdatePrompt],
}
