/** The bridge script of the measurement's own application (tools/bench/echo.ts): the page gets one function. */
import { contextBridge, ipcRenderer } from '../../shell/page'

contextBridge.exposeInMainWorld('echo', (text: string) => ipcRenderer.invoke('echo', text))
