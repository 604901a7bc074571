import { lang } from '#common/language'
import { askShell } from '#common/shell'
import { Toast } from '#web/base'

const quick = 1000
const clicksNeeded = 6

/** For support: quick clicks offer the choice of the service's stage in the server settings. */
export function useEnvironmentSwitch() {
  let last = 0
  let count = 0

  async function turn() {
    const wasOn = !!(await askShell('get-file-cache', { key: 'open-env' }))
    await askShell('set-file-cache', { key: 'open-env', value: !wasOn })
    Toast(lang('设置环境变量已') + lang(wasOn ? '关闭' : '开启'))
    await askShell('win-openDevTools')
  }

  return function handleCumulateClick() {
    const now = Date.now()
    if (now - last < quick) count += 1
    last = now
    if (count < clicksNeeded) return
    count = 0
    void turn()
  }
}
