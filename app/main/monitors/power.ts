import { BrowserType } from '#constant/browserKinds'
import type { Shell } from '#main/types'

const logged = {
  suspend: '系统挂起',
  mains: '系统变为交流电源',
  battery: '系统更改为电池电量',
  shutdown: '系统即将重启或关机',
} as const

/** Nobody may watch the screen of somebody who has left: a lock ends its cast. */
export function watchPower({
  runtime,
  windowManager,
  loggers,
}: Pick<Shell, 'runtime' | 'windowManager' | 'loggers'>) {
  const { power } = runtime.desktop
  const { logger } = loggers

  for (const [event, text] of Object.entries(logged))
    power.on(event as keyof typeof logged, () => logger.info(text))
  power.on('lock', () => {
    logger.info('系统锁屏')
    const cast = windowManager.get(BrowserType.CastWindow)
    if (!cast || cast.isDestroyed() || cast.webContents.crashed) return
    cast.webContents.send('bjcast-stopAndNotifyWindow')
  })
  logger.info('电源监视挂载完成')
}
