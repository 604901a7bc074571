import { fieldsOf, textOf } from '#common/json'
import type { MobileContainer, MobilePlatform } from './container'

const key = 'useLocalServer'
const shortly = 2000

const element = (id: string) => document.getElementById(id)!
const onPress = (id: string, run: () => void) => element(id).addEventListener('click', run)
const asText = (error: unknown) => JSON.stringify(error) ?? ''

function showLines(id: string, lines: string[]) {
  const paragraphs = lines.map(line => Object.assign(document.createElement('p'), { textContent: line }))
  element(id).replaceChildren(...paragraphs)
}

const environmentOf = (host: string) => /dov-([^.]*)\./.exec(host)?.[1] ?? 'prod'
/** The phone's client names it in what it calls itself. */
const tokenInUserAgent = () => /vlt_access_token=(\S+)/i.exec(navigator.userAgent)?.[1]

/**
 * Shown on a developer's phone by his own machine: tells it who is signed in and where, and lets the phone take pages
 * and cards from there.
 */
export function openHelper(
  api: MobileContainer,
  wob: MobilePlatform,
  reload = () => location.reload(),
): void {
  const info: Record<string, unknown> = {}
  let host = ''
  let token = ''
  const say = (msg: string) => api.toast({ msg, duration: shortly, location: 'middle' })

  function showServer() {
    const place = api.getPrefs({ key, sync: true }) ? '💻 本地开发机器' : '🌏 远程线上'
    element('server').textContent = `当前资源下载服务器：${place}`
  }

  function showTips(userInfo: unknown) {
    const name = textOf(fieldsOf(userInfo).qzName)
    Object.assign(info, { env: environmentOf(host), userInfo, name })
    showLines('state', [`当前环境：${textOf(info.env)}`, `当前租户：${name}`, `配置名称：${name}.js`])
    element('nextBtn').textContent = '确认发送配置'
    showLines('tip', [
      `1. 发送后将在开发项目的“/.config”目录中新建或修改配置文件“${name}.js”，其中保存当前的 host 和 token。`,
      `2. 同时新建或修改开发环境文件“/.env.local”，使启动配置变量的值为“${name}”。`,
    ])
  }

  const learnUser = () =>
    api.gainUserInfo({
      success: showTips,
      fail: error => api.alert({ title: '获取用户信息失败', msg: asText(error) }),
    })

  function learnToken() {
    token = tokenInUserAgent() ?? ''
    if (token) return learnUser()
    wob.getUserVLTInfo({
      force: true,
      isEncrypt: false,
      success(answer) {
        token = textOf(fieldsOf(answer).vltToken)
        learnUser()
      },
      fail: learnUser,
    })
  }

  function learnHost() {
    api.getMultiDataCenterConfig({
      success(hosts) {
        host = textOf(fieldsOf(fieldsOf(hosts).domain).domainUrl)
        info.hosts = hosts
        learnToken()
      },
      fail: error => api.alert({ title: '获取 host 失败', msg: asText(error) }),
    })
  }

  function hear(answer: unknown, error: unknown) {
    api.hideProgress()
    if (!answer) return api.alert({ msg: asText(error) })
    const { msg, duration, location: place, reload: isOver } = fieldsOf(answer)
    if (textOf(msg).includes('重启')) return api.alert({ title: '需要重启', msg: textOf(msg) }, reload)
    const time = Number(duration) || shortly
    api.toast({ msg: textOf(msg), duration: time, location: textOf(place) || 'middle' })
    if (isOver) setTimeout(reload, time)
  }

  function send() {
    if (!host) return say('请先获取信息')
    if (!token) return say('请先获取 token')
    Object.assign(info, { host, vltAccessToken: token })
    api.showProgress({ title: '正在发送', text: '请稍后...', modal: true })
    const headers = { 'Content-Type': 'application/json;charset=utf-8' }
    const data = { body: { name: info.name, info } }
    api.ajax({ url: `${location.origin}/sendInfo`, method: 'post', headers, data }, hear)
  }

  function choose(server: string) {
    api.setPrefs({ key, value: server })
    say(`资源下载服务器为：${server ? '本地' : '远程'}。请启动 VPA。`)
    setTimeout(reload, shortly)
  }

  /** Anywhere else the folder beside it could be somebody's. */
  function clear() {
    if (api.systemType === 'ios' || !/\bbox\/?$/.test(api.boxDir)) return false
    const path = api.boxDir.replace(/box\/?$/, 'files/pemmoLight/')
    return fieldsOf(api.require('fs').rmdirSync({ path })).status === true
  }

  onPress('nextBtn', send)
  onPress('useLocal', () => choose(location.origin))
  onPress('useRemote', () => choose(''))
  onPress('clear', () => say(clear() ? '清空成功' : '清空失败'))
  document.body.classList.add(api.getInterfaceStyle())
  learnHost()
  showServer()
}
