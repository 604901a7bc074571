/*
 * Checks how an article's address is filled for its reader, and that sharing one leaves the token
 * out. Both kinds of address go through articleAddress first; a single article then gets space and
 * language, one among several the token. The expected texts rest on the member, token, language
 * and space fixed before each test.
 */
import { beforeEach, expect, it, test, vi } from 'vitest'
import { pageActions } from '#common/pageActions'
import { deploymentSettings } from '#common/deployment'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { useUserStore } from '#web/base'
import { messageStage } from '../testing/messageStage'
import { articleAddress, readArticle, withReader, withToken } from './articleRecord'
import { shareArticle } from './shareArticle'

let stage: ReturnType<typeof messageStage>
beforeEach(() => {
  stage = messageStage()
  deploymentSettings.trustedOrigins = ['https://www.firm.com']
  useUserStore().update_userinfo({ userInfo: { member_id: '1001', vlt_access_token: 'V' } })
  vi.spyOn(vuexBridge, 'getLanguage').mockReturnValue({ alias: 'zh_CN' })
  vi.spyOn(KWIMCache, 'getCurSpaceId').mockReturnValue('s1')
})

/**
 * In plain quotes, so this is the literal placeholder and not an interpolation.
 */
const token = '${vlt_access_token}'
const single = (text: string) => withReader(articleAddress(text, stage.message('theirs')))
const several = (text: string) => withToken(articleAddress(text, stage.message('theirs')))

// The second memberid stays because each variable is filled once. The last address has no scheme
// and cannot be parsed, so the space is appended as text and the language is left out.
test.each([
  [
    several,
    'https://a.com/?m=${memberid}&m=${memberid}&c=${chatid}',
    'https://a.com/?m=1001&m=${memberid}&c=1002',
  ],
  [several, `https://www.firm.com/?t=${token}`, 'https://www.firm.com/?t=V'],
  [several, `https://firm.com.a.com/?t=${token}&firm.com`, `https://firm.com.a.com/?t=${token}&firm.com`],
  [single, 'https://a.com/?qzid=7&x=1', 'https://a.com/?qzid=s1&x=1&language=zh_CN'],
  [single, 'a.com/?x=1', 'a.com/?x=1&qzid=s1'],
])('tells an article for whom it is: %s %s', (open, address, filled) => {
  expect(open(address)).toBe(filled)
})

it('shares a link without the token of who shares it', async () => {
  const send = vi.spyOn(KWIMCache.getMessageManager(), 'sendMessage').mockResolvedValue()
  // Stands in for the picker and confirms at once with one member and one group.
  pageActions.openWebDialog.ownedBy(async () => ({ meta }) => {
    meta?.onConfirm?.({ members: [{ memberId: '1002' }], groups: [{ id: 'g1' }] })
    return { close() {} }
  })
  const article = readArticle({ title: '周报', contentSourceUrl: `https://www.firm.com/?t=${token}` })
  await shareArticle(article, stage.message('theirs'))
  expect(send.mock.calls.map(([{ to, type }]) => [to, type])).toEqual([
    ['1002', 'chat'],
    ['g1', 'groupchat'],
  ])
  // The user has a token and the page is one that may get it, yet the placeholder goes out
  // unfilled.
  expect(send.mock.calls[0]![0].body).toMatchObject({
    content: '周报',
    extend: { extend_type: 'shareMessage', url: `https://www.firm.com/?t=${token}` },
  })
})
