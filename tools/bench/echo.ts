/** An application that only sends back what its page says. */
import { join } from 'node:path'
import { app, BrowserWindow, ipcMain } from '../../shell'
import { startEngine } from '../../shell/startEngine'

const dist = join(app.getAppPath(), 'dist')

app.commandLine.appendSwitch('remote-debugging-port', '0')
ipcMain.handle('echo', (_event, text: string) => text)
app.once('ready', () => {
  const window = new BrowserWindow({ webPreferences: { preload: join(dist, 'bench/echoPreload.js') } })
  window.webContents.loadFile(join(dist, 'page/index.html'))
})
startEngine()
