/*
 * Gives functions that read messages, addresses and Markdown a text of about 800 000 characters
 * and fails if one takes four seconds or more. A row of the table names a beginning, a piece to
 * repeat and the function; the test at the end builds the text from them and measures the call.
 * This catches work that grows much faster than the text.
 */
import { expect, test } from 'vitest'
import { defaultSettings } from '#constant/deploymentSettings'
import { behindForeignSignIn, isSignedIn } from '#constant/signedIn'
import { decodeUriFully, highlightText } from '#common/text'
import { translate } from '#common/translate'
import { IMAppNotice } from '#im/cache/messages/parts/appNotice'
import { previewLine } from '#im/cache/messages/sending/previewLine'
import { getMessagePlainText } from '#im/client'
import { thumbnailAddress } from '#web/base/components/avatar/avatarRules'
import { inSourceLanguage } from '#web/chat/composer/sending/sourceLanguage'
import { readableText } from '#web/message/content/readableText'
import { savedName } from '#web/message/media/savedName'
import { relayOfText } from '#web/message/relay/relayRecords'
import { messageStage } from '#web/message/testing/messageStage'
import { normalizeMarkdownFences, replaceUnsupported } from '#web/shared/markdown/fences'
import { renderMarkdown } from '#web/shared/markdown/renderMarkdown'
import { encodeDigestMembers } from '../../../app/renderer/vpa/digest/codeMembers'

/** A card as an agent writes it. */
const cardOf = (text: string) => ({
  extend_type: 'robotMessage',
  customData: { contentZone: [{ type: 'markdownView', data: { text } }] },
})

/**
 * The text goes in as a text node, so nothing in it is taken for markup.
 */
const shown = (text: string) => {
  const block = document.createElement('div')
  block.append(text)
  return block
}

/**
 * The own server in the settings and the beginning of the addresses below, so that these belong to
 * it.
 */
const service = 'http://im.firm.test'
const places = {
  settings: defaultSettings(),
  stage: 'private',
  ownServer: service,
  appDomains: {},
  apiDomains: {},
}

/**
 * The pieces are hard on a search that starts anew at each place: '<%=' opens something that is
 * not closed, and blanks before a full stop are not at the end after all. Looking through the rest
 * from each of 800 000 places would take some 320 000 million steps. In '%2525…' decoding '%25'
 * gives a '%' that forms '%25' with the next pair, so a round for each layer would mean about 400
 * 000 rounds.
 */
const readers: [what: string, begins: string, repeated: string, read: (text: string) => unknown][] = [
  ['a quoted card', '', ' ', text => getMessagePlainText({ extend: cardOf(`${text}.`) }, 'reply')],
  ['a notice', '', '@a', content => new IMAppNotice({ id: '1', content }).content],
  [
    'a line of a chat record',
    '',
    '\n',
    text => previewLine(stage.message('theirs', { content: `${text}.` })),
  ],
  ['a copied message', '', '\u3000', text => readableText(shown(`${text}.`))],
  ['the name of a video', '', ' ', name => savedName({ name, type: '.mp4' }, `${name}.mp4`)],
  ['a text that becomes a relay', '1\n1. a\nb', '\n', text => relayOfText(`${text}.`, 'g1').description],
  ['a text with coloured words', '', '<', text => highlightText(text, [{ text: 'a', color: 'red' }])],
  ['a text with places to fill', '', '<%=', text => translate({ id: '', alias: '' }, text, {})],
  ['a text with codes of expressions', '', '[', inSourceLanguage],
  ['the address of a page', '%', '25', address => decodeUriFully(address)],
  ['an address of the service', `${service}/%`, '25', address => isSignedIn(places, address)],
  ['log-ins one after the other', service, '/cas/login?service=', address => isSignedIn(places, address)],
  ['the last of them', service, '/cas/login?service=', address => behindForeignSignIn(places, address)],
  ['the address of a photo', '', 'default_avatar.', address => thumbnailAddress(address)],
  ['blocks of code', '', '```\n', normalizeMarkdownFences],
  ['a word in a block with colours', '```java\n', 'a', renderMarkdown],
  ['a block of many lines', '```\n', '\n', text => normalizeMarkdownFences(`${text}- a\n\`\`\``)],
  ['blocks for another page', '', '```echarts\n ', text => replaceUnsupported(text, '')],
  [
    'a text for a summary',
    '',
    '@',
    content =>
      encodeDigestMembers({ rosters: {}, messages: [{ senderId: '1', content }] } as never, 'chat').messages,
  ],
]

/**
 * The rows above use it before this line, but inside functions that run with the tests, when it is
 * set.
 */
const stage = messageStage()

// Each of these took from ten seconds to minutes, and whoever had got the message could do nothing meanwhile.
// Where the machine was busy with something else, a second try is quicker.
test.each(readers)('%s of any length is read at once', { retry: 2 }, (_, begins, repeated, read) => {
  // The count is cut to a whole number: the 19 characters of '/cas/login?service=' fit 42 105
  // times, which makes 799 995.
  const text = begins + repeated.repeat(800_000 / repeated.length)
  // Started after the text is built, so that building it does not count.
  const begun = performance.now()
  // The result itself matters little here; the call inside is what is timed.
  expect(read(text)).toBeDefined()
  expect(performance.now() - begun).toBeLessThan(4000)
})
