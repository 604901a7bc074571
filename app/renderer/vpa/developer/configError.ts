import { rootId } from '../util/answerList'

/** The page was opened where nobody says for whom: a developer has no configuration yet. */
export function showConfigError(): void {
  const line = (tag: string, textContent: string) =>
    Object.assign(document.createElement(tag), { textContent })
  document
    .getElementById(rootId)
    ?.replaceChildren(
      line('h1', '请使用Korvane扫码获取配置信息'),
      Object.assign(new Image(), { src: '/qrcode', alt: 'qr' }),
      line('p', '请确保设备和开发机器在同一局域网内'),
      line('h2', '请检查开发配置信息'),
      line('p', '如果您已经配置完成还是看见本提示，可能是没有配置成功，或者需要重启开发服务'),
    )
}
