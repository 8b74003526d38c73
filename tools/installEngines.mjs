/** The engines' install as a program, so that it can go on beside other work. */
import { setup } from './installedEngines.mjs'

setup()
