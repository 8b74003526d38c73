/** The script of the windows in the shell's tests. */
import { contextBridge, ipcRenderer, process, webUtils } from '..'

contextBridge.exposeInMainWorld('api', {
  ask: (value: unknown) => ipcRenderer.invoke('ask', value),
  say: (...values: unknown[]) => ipcRenderer.send('say', ...values),
  onNews(callback: (news: unknown) => void) {
    const listener = (_event: unknown, news: unknown) => callback(news)
    ipcRenderer.on('news', listener)
    return () => ipcRenderer.removeListener('news', listener)
  },
  pathOf: (file: File) => webUtils.getPathForFile(file),
  start: { argv: process.argv.slice(1), env: process.env },
})
