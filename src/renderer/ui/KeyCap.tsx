import type { ReactNode } from 'react'
import './keyCap.css'

/** A key or a chord, as it is printed on the keyboard. */
export const KeyCap = ({ children }: { children: ReactNode }) => <kbd className="ui-key-cap">{children}</kbd>
