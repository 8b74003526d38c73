import { perWindow } from '../frame'
import { createAccount } from './account'

export const accountOf = perWindow(({ bridge }) => createAccount(bridge))
