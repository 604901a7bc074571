import { arch, freemem, hostname, totalmem } from 'node:os'
import { type LogLevelName, logLevels } from '#constant/logRecord'
import type { RunReport } from '#constant/records'
import type { Shell } from '#main/types'

const megabytes = (bytes: number) => `${Math.round(bytes / 1024 / 1024)} MB`

/** What the shell knows of this run, for the page that shows it. */
export async function runReport({ ctx, runtime, getAppPath, startCommand }: Shell): Promise<RunReport> {
  const now = Date.now()
  const processes = await runtime.processes()
  const sum = (figure: 'cpu' | 'memory') => processes.reduce((total, each) => total + each[figure], 0)
  const levelName = (Object.keys(logLevels) as LogLevelName[]).find(name => logLevels[name] === ctx.logLevel)
  return {
    version: ctx.version,
    startupTime: String(new Date(now - process.uptime() * 1000)),
    uptime: String(Math.floor(process.uptime())),
    reportTime: String(new Date(now)),
    appPath: getAppPath(),
    frontendEnvironment: ctx.frontendEnvironment,
    backendStage: ctx.backendStage,
    logDebug: ctx.logDebug,
    logLevel: levelName?.toUpperCase() ?? '',
    hostname: hostname(),
    arch: arch(),
    platform: process.platform,
    freemem: freemem(),
    totalmem: totalmem(),
    displays: JSON.stringify(runtime.desktop.screens.all()),
    argv: startCommand.join(' '),
    env: Object.entries(process.env).filter(([name]) => name.startsWith('KORVANE_')) as [string, string][],
    memoryData: megabytes(process.memoryUsage.rss() + sum('memory')),
    cpuData: `${sum('cpu').toFixed(1)} %`,
    fpsData: '',
    mainItems: [],
    webItems: [],
    dbItems: [],
    httpItems: [],
  }
}
