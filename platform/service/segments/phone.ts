import { checkCode, sendCode } from '../account/codes'
import { isGoodPassword } from '../account/passwordRules'
import type { Call } from '../http/call'
import { Refusal, html } from '../http/reply'
import { type Routes, open, portal } from '../http/routes'
import { languageOf, translatorFor } from '../pages/language'
import { textsFor } from '../pages/texts/index'

const tagFor = (call: Call) => textsFor(languageOf(call)).tag

const style = `<style>
  body { font: 14px/1.6 system-ui, sans-serif; display: grid; place-content: center; min-height: 90vh; color: #1f2329 }
  form { display: grid; gap: 12px; width: 260px }
  input, button { font: inherit; padding: 8px 12px; border: 1px solid #d0d3d6; border-radius: 6px }
  button { background: #d9363e; border-color: #d9363e; color: #fff; cursor: pointer }
  h1 { font-size: 18px; margin: 0 } p { margin: 0; min-height: 1.6em }
</style>`

/**
 * What a member would do on the phone or on the company's sign-in page. One page for all; it sends the answer
 * of single sign-on as a window message, which the hosting client takes up.
 */
const page = (title: string, action: string) => (call: Call) => {
  const t = translatorFor(call)
  return html(`<!doctype html><html lang="${tagFor(call)}"><meta charset="utf-8"><title>${t(title)}</title>
${style}
<form><h1>${t(title)}</h1>
  <input name="username" placeholder="${t('手机号、邮箱或账号')}" autocomplete="username" autofocus required>
  <input name="password" type="password" placeholder="${t('密码')}" autocomplete="current-password" required>
  <button>${t('确定')}</button><p role="status"></p>
</form>
<script>
  const form = document.querySelector('form')
  form.addEventListener('submit', async event => {
    event.preventDefault()
    const code = new URLSearchParams(location.search).get('code')
    const body = JSON.stringify({ ...Object.fromEntries(new FormData(form)), code })
    const headers = { 'Content-Type': 'application/json' }
    const reply = await (await fetch('/phone/${action}', { method: 'POST', headers, body })).json()
    form.querySelector('p').textContent = reply.code === 0 ? '${t('已确认')}' : reply.message
    if (reply.code === 0 && reply.data) window.postMessage({ type: 'SSO_LOGIN', params: reply.data }, '*')
  })
</script></html>`)
}

/** A new password needs the code that was sent to the phone. */
function resetPage(call: Call) {
  const t = translatorFor(call)
  return html(`<!doctype html><html lang="${tagFor(call)}"><meta charset="utf-8"><title>${t('重置密码')}</title>${style}
<form><h1>${t('重置密码')}</h1>
  <input name="username" placeholder="${t('手机号')}" autocomplete="username" autofocus required>
  <button type="button">${t('获取验证码')}</button>
  <input name="code" placeholder="${t('验证码')}" inputmode="numeric" required>
  <input name="password" type="password" placeholder="${t('新密码')}" autocomplete="new-password" minlength="8" required>
  <button>${t('确定')}</button><p role="status"></p>
</form>
<script>
  const form = document.querySelector('form')
  let sessionId
  const post = async (action, body) => {
    const headers = { 'Content-Type': 'application/json' }
    const response = await fetch('/phone/' + action, { method: 'POST', headers, body: JSON.stringify(body) })
    const reply = await response.json()
    form.querySelector('p').textContent = reply.code === 0 ? '${t('已完成')}' : reply.message
    return reply.data
  }
  form.querySelector('[type=button]').addEventListener('click', async () => {
    sessionId = (await post('code', { username: form.username.value }))?.sessionId
  })
  form.addEventListener('submit', event => {
    event.preventDefault()
    post('reset', { ...Object.fromEntries(new FormData(form)), sessionId })
  })
</script></html>`)
}

const routes: Routes = {
  'GET /reset': open(resetPage),
  'POST /code': open(call => {
    const member = call.backend.people.named(call.text('username'))
    if (!member) throw new Refusal(1, '账号不存在')
    return { sessionId: sendCode(call.backend, member.mobile) }
  }),
  'POST /reset': open(call => {
    const { people, sessions, messenger } = call.backend
    const member = people.named(call.text('username'))
    if (!member) throw new Refusal(1, '账号不存在')
    const password = call.text('password')
    if (!isGoodPassword(password)) throw new Refusal(2, '密码需为 8 至 50 位，并包含字母和数字')
    checkCode(call.backend, call.text('sessionId'), member.mobile, call.text('code'))
    people.change(member, { password })
    sessions.closeAll(member.id)
    messenger.hub.kickAll(String(member.id), 4011)
  }),
  'GET /sso': open(page('单点登录', 'sso')),
  'GET /qr': open(page('扫码登录确认', 'qr')),
  'GET /face': open(page('人脸识别', 'face')),

  'POST /:action': open(call => {
    const { people, tickets } = call.backend
    const member = people.proven(call.text('username'), call.text('password'))
    if (!member) throw new Refusal(1, '用户名或密码错误')
    const code = call.text('code')
    switch (call.params.action) {
      case 'sso':
        return { shortVltAccessToken: tickets.issue('link', { member: member.id }), isAutoLogin: 'false' }
      case 'qr':
        if (!tickets.find('qr', code)) throw new Refusal(2, '二维码已失效')
        tickets.change<'qr'>(code, { confirmedBy: member.id })
        return
      default: {
        const ticket = tickets.find('secondFactor', code)
        if (ticket?.member !== member.id) throw new Refusal(2, '认证已超时')
        tickets.change<'secondFactor'>(code, { ...ticket, facePassed: true })
      }
    }
  }),
}

/** Stands in for the members' phones. */
export const phone = portal('/phone', routes)
