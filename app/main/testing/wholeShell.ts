import { join } from 'node:path'
import { defaultSettings } from '#constant/deploymentSettings'
import { createLoggers } from '#main/logs/loggers'
import { createConfigurations } from '#main/settings/configuration'
import { createShell } from '#main/shell'
import { fakeRuntime } from '#main/testing/fakeRuntime'
import type { Bounds } from '#runtime/types'

/** The whole shell on a played runtime, with a display of that work area. */
export function wholeShell(userData: string, workArea: Bounds) {
  const played = fakeRuntime(userData)
  const bounds = { ...workArea, height: workArea.height + 40 }
  played.stage.setDisplays([{ id: 1, bounds, workArea, scale: 1, primary: true }])
  const exits: number[] = []
  const shell = createShell({
    runtime: played.runtime,
    installation: {
      root: '/app',
      built: '/app/dist',
      resources: '/',
      isPackaged: false,
      version: '8.5.2',
      buildVersion: 11,
    },
    userData,
    logPath: userData,
    loggers: createLoggers(join(userData, 'log'), () => 1),
    configurations: createConfigurations(userData),
    deployment: defaultSettings(),
    askDeployment: async () => ({ ...defaultSettings(), imDomain: 'im.example' }),
    development: false,
    startCommand: ['korvane'],
    freeProfile: async () => {},
    exit: code => void exits.push(code),
  })
  return { shell, played, exits }
}
