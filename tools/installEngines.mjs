/** Installs the engines in a program of its own, so that it can run beside other work. */
import { setup } from './installedEngines.mjs'

setup()
