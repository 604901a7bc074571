/*
 * Clicks cards through `openCard` and checks where they lead. Links and application launches both
 * end in `opened`, pages beside the chat in `beside`; `click` waits for the one call and returns
 * its argument, which each row compares with an address pattern and some options.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { appConfig } from '#common/appConfig'
import { deploymentSettings } from '#common/deployment'
import { $eventbus } from '#common/eventbus'
import { pageActions } from '#common/pageActions'
import { common } from '#http/common'
import { messageStage } from '#web/message/testing/messageStage'
import { openCard } from './openCard'

const opened = vi.fn()
const beside = vi.fn()
let stage: ReturnType<typeof messageStage>

beforeEach(() => {
  stage = messageStage()
  appConfig.dovHost = 'https://portal.firm.example'
  deploymentSettings.ssoDomains = ['apps.firm.example']
  deploymentSettings.trustedOrigins = ['https://apps.firm.example']
  // A fixed token makes the sign-on visible: an address that contains `once` went through it.
  vi.spyOn(common, 'getVltTempToken').mockResolvedValue({ vltTmpToken: 'once' } as never)
  // The user's one space belongs to `home`. A card of the tenant `other` finds no space and
  // therefore opens without a sign-on.
  stage.cache.getDigestManager().updateSpaceCache([{ id: '7', name: '公司', tenantId: 'home' }])
  for (const action of [pageActions.openLink, pageActions.launchApp]) action.ownedBy(async () => opened)
  opened.mockClear()
  beside.mockClear()
  $eventbus.$on('openRightWebview', beside)
  return () => $eventbus.$off('openRightWebview', beside)
})

async function click(customData: object) {
  const extend = { extend_type: 'universalMessage', customData }
  openCard(stage.message('theirs', { extend }))
  // `openCard` returns before the address is worked out, so the call has to be waited for. The sum
  // also fails if a click opens two things.
  await vi.waitFor(() => expect(opened.mock.calls.length + beside.mock.calls.length).toBe(1))
  return opened.mock.lastCall?.[0] ?? beside.mock.lastCall?.[0]
}

const page = 'https://apps.firm.example/p'

// `openType` is compared as a string, so 4 and `'4'` mean the same, and the width 500 arrives as
// `'500'`. Beside the chat goes the address from before the sign-on, hence no `once` in it. Where
// a token must not go, its placeholder stays in the address as written. A tenant with a slash is
// filled in as `%2F`, which keeps it in front of the `@` and leaves the portal as the host.
test.each([
  [
    'signed on, in the session of its tenant',
    { webUrl: page },
    /login\/pc\/forward.*once/,
    { partition: 'persist:home' },
  ],
  [
    'in the built-in browser',
    { url: page, pcOpen: { openType: '2' } },
    /once/,
    { use: 'internalBrowser', safeCheck: true },
  ],
  [
    'beside the chat',
    { url: page, pcOpen: { openType: 4, sideBarWidth: 500 } },
    /^https:\/\/apps.firm.example\/p$/,
    { width: '500' },
  ],
  ['beside the chat, as it says itself', { url: `${page}?type=pcOpen` }, /type=pcOpen$/, {}],
  [
    'without a sign-on',
    { url: page, pcOpen: { selfLogin: { flag: 'false' } } },
    /^https:\/\/apps.firm.example\/p$/,
    {},
  ],
  ['as somebody from outside', { url: page, tenantId: 'other' }, /^https:\/\/apps.firm.example\/p$/, {}],
  ['at the portal', { url: '${domain.url}/x?m=${memberid}' }, /^https:\/\/portal.firm.example\/x/, {}],
  [
    'at the portal, by a path alone, with its tokens',
    { url: '/report.html?t=${accessToken}&type=pcOpen' },
    /^https:\/\/portal.firm.example\/report\.html\?t=[^$]/,
    {},
  ],
  [
    'elsewhere, and no token with it',
    { url: 'https://evil.example/?t=${accessToken}' },
    /\?t=\$\{accessToken\}$/,
    {},
  ],
  [
    'elsewhere than it looks, and no token with it',
    {
      url: 'https://${tenantId}@portal.firm.example/?t=${accessToken}',
      pcOpen: { openType: 4, selfLogin: { flag: 'true', tenantId: 'evil.example/x' } },
    },
    /^https:\/\/evil.example%2Fx@portal.firm.example\/\?t=\$\{accessToken\}$/,
    {},
  ],
  [
    'without the reader, where the service would do something in his name',
    { url: 'https://portal.firm.example/group/pc/exit?t=${accessToken}' },
    /^https:\/\/portal.firm.example\/group\/pc\/exit\?t=\$\{accessToken\}$/,
    {},
  ],
  [
    'as an application',
    { appData: { serviceCode: 's', qzId: '7' } },
    undefined,
    { moduleType: 6, serviceCode: 's', spaceId: '7' },
  ],
])('a card opens %s', async (_where, card, url, options) => {
  const given = await click(card)
  // The application row has no address, since it goes to `launchApp`. Options are matched in part,
  // so `{}` accepts whatever else is given.
  if (url) expect(given.url).toMatch(url)
  expect(given).toMatchObject(options)
})

test('a card starts no program of this computer', async () => {
  for (const url of ['ms-settings:display', 'file:///etc/passwd', 'javascript:alert(1)']) {
    openCard(stage.message('theirs', { extend: { extend_type: 'universalMessage', customData: { url } } }))
  }
  // A call that must not come cannot be waited for; the pause gives the unawaited openings time to
  // reach `opened`.
  await new Promise(done => setTimeout(done, 20))
  expect(opened).not.toHaveBeenCalled()
})
