import type { ContextData, SharedContext } from '#constant/records'
import type { Installation } from '#main/installation'
import type { Logger, QorContext } from '#main/types'

/** What pages read of the context, and which of it they may set. */
const fields: Record<keyof ContextData, 'read' | 'set'> = {
  version: 'read',
  buildVersion: 'read',
  pcStage: 'read',
  frontendEnvironment: 'read',
  backendStage: 'read',
  logPath: 'read',
  logDebug: 'read',
  logLevel: 'read',
  apiDomains: 'set',
  appDomains: 'set',
  spaceList: 'set',
  userInfo: 'set',
  tenantId: 'set',
  spaceId: 'set',
  themeLink: 'set',
  locale: 'set',
  zoomFactor: 'set',
}
const isField = (name: string): name is keyof ContextData => Object.hasOwn(fields, name)

interface Parts {
  installation: Pick<Installation, 'version' | 'buildVersion'>
  logPath: string
  router: QorContext['router']
  logger(): Logger
  /** Ends when the database of a new `userInfo` is open. */
  useDataBase(): Promise<void>
  /** Fields that have another value now. */
  changed(fields: ReadonlySet<keyof SharedContext>): void
  env?: NodeJS.ProcessEnv
}

/** The record that the shell and all pages share. */
export function createContext(parts: Parts): QorContext {
  const { installation, logPath, router, env = process.env } = parts
  const stage = env.KORVANE_STAGE || 'production'

  const ctx: QorContext = {
    version: installation.version,
    buildVersion: installation.buildVersion,
    pcStage: stage,
    frontendEnvironment: env.KORVANE_ENV ?? '',
    backendStage: stage,
    logPath,
    logDebug: Number(env.KORVANE_DEBUG) || 0,
    logLevel: Number(env.KORVANE_LOG_LEVEL) || 2,
    apiDomains: {},
    appDomains: { dovHost: '', vltSsoHost: '' },
    spaceList: { array: [] },
    userInfo: null,
    tenantId: '',
    spaceId: '',
    themeLink: '',
    locale: 'zh_CN',
    zoomFactor: '',
    database: null,
    router,
    statistics: { uncaughtErrors: 0, unhandledRejections: 0, pageInvokes: 0, invokeHandlers: 0 },

    isOpened: logType => (ctx.logDebug & logType) === logType,

    setProcessEnv(name, value) {
      if (!name.startsWith('KORVANE_')) return
      if (value) env[name] = value
      else delete env[name]
      parts.logger().info('设置环境变量', { name, value })
    },

    async update(partial) {
      const names = Object.keys(partial)
      const keys = names.filter(name => isField(name) && fields[name] === 'set') as (keyof SharedContext)[]
      if (keys.length < names.length) {
        const ignored = names.filter(name => !keys.includes(name as keyof SharedContext))
        parts.logger().warn('korvane.setContext 忽略字段', { keys: ignored })
      }
      Object.assign(ctx, Object.fromEntries(keys.map(key => [key, partial[key]])))
      parts.changed(new Set(keys))
      if (keys.includes('userInfo')) await parts.useDataBase()
    },
  }
  return ctx
}

/** One field, or the record of all that pages may read. */
export function readContext(ctx: QorContext, field?: string): unknown {
  if (field === undefined) {
    return Object.fromEntries(Object.keys(fields).map(name => [name, ctx[name as keyof ContextData]]))
  }
  return isField(field) ? ctx[field] : undefined
}
