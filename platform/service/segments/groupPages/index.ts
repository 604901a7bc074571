/*
 * Serves the pages that open beside a chat and the requests their scripts make. Hidden
 * applications, cards, service codes and polls all live in the group's settings, which one GET
 * route turns into what the page draws. Most POST routes go through `change`, which checks the
 * caller's right, hands the current settings to a callback and stores the part it returns.
 * Starting a poll has its own handler, because it also checks for a ban on speaking and posts a
 * card in the chat.
 */
import { randomUUID } from 'node:crypto'
import { defaultLang } from '#common/locales'
import type { Call } from '../../http/call'
import { Refusal } from '../../http/reply'
import type { Routes } from '../../http/routes'
import type { Group, GroupSettings, Poll } from '../../im/groups'
import { companyPage } from '../../pages/companyPage'
import { inEachLanguage, translatorFor } from '../../pages/language'
import { groupApps } from '../link/groupApps'
import { groupOf } from '../link/groupOf'
import manage from './manage.js?raw'
import market from './market.js?raw'

/**
 * Voters and poll creators are stored in this string form, so comparisons with `===` and
 * `includes` work only with the converted id.
 */
const me = (call: Call) => String(call.member)

/** The group, for its members alone. */
function memberGroup(call: Call) {
  // `require` is called for its refusal alone; the group that goes back is the one `groupOf`
  // found.
  const group = groupOf(call)
  call.backend.groupActions.require(group.id, me(call))
  return group
}

/**
 * With `right` undefined, membership is enough. The callback returns just the settings it touches,
 * and a Refusal thrown in it comes before `changeSettings`, so nothing is stored then.
 */
const change =
  (right: 'admin' | undefined, changes: (call: Call, settings: GroupSettings) => GroupSettings) =>
  (call: Call) => {
    const { groupActions, messenger } = call.backend
    const { id } = groupOf(call)
    const { settings } = groupActions.require(id, me(call), right)
    messenger.groups.changeSettings(id, changes(call, settings))
    return {}
  }

/**
 * The default covers a setting the group has not got yet: `without(undefined, 'a')` is an empty
 * list. The stored list itself is not altered.
 */
const without = (list: string[] = [], one: string) => list.filter(other => other !== one)

/** A member has one voice, and can take it back. */
function vote(call: Call, poll: Poll): Poll {
  // -1 equals no index, so taking a vote back runs the same code as voting but adds the member
  // nowhere. An option that is not a number becomes NaN and has the same effect.
  const chosen = call.text('isChosen') === 'false' ? -1 : Number(call.text('option'))
  const options = poll.options.map(({ text, voters }, index) => {
    // Removing the member from every option before adding them to one keeps the vote single. If a
    // votes for option 1 while the voters are [a] and [b], the result is [] and [b, a]; voting so
    // again changes nothing.
    return { text, voters: [...without(voters, me(call)), ...(index === chosen ? [me(call)] : [])] }
  })
  return { ...poll, options }
}

function newPoll(call: Call): Poll {
  const question = call.text('question').trim()
  // Trimming comes before the Set, so that lines differing only in outer spaces count as one, and
  // blank lines go last: "Tea", " Tea ", "" and "Coffee" give Tea and Coffee.
  const options = [
    ...new Set(
      call
        .text('options')
        .split('\n')
        .map(text => text.trim()),
    ),
  ].filter(Boolean)
  // The count is taken after cleaning, so the same option typed twice is refused as too few.
  if (!question || options.length < 2) throw new Refusal(400, '请输入投票主题和至少两个选项')
  return {
    id: randomUUID(),
    creator: me(call),
    question,
    options: options.map(text => ({ text, voters: [] })),
  }
}

/** Colleagues learn of it in the chat, from where it opens beside the messages. */
function announce({ backend, member }: Call, { id, gid }: Group, { question, options }: Poll) {
  // Takes the first entry of `groupApps` for the poll application, so the order of that list
  // matters here.
  const [polls] = groupApps(backend.url)
  const title = polls!.appName!
  const digestI18n = inEachLanguage(t => `[${t(title)}] ${question}`)
  // The card carries texts for each language beside one in the default language. In `webUrl`,
  // '${groupId}' stands in plain quotes: it is a literal placeholder in the application's address,
  // replaced here by the group's `gid`.
  const customData = {
    cardVersion: 9,
    digestText: digestI18n[defaultLang],
    digestI18n,
    titleZone: { type: 0, icon: polls!.icon, title, titleI18n: inEachLanguage(t => t(title)) },
    contentZone: [
      { type: 'textView', data: { text: question } },
      { type: 'textView', data: { text: options.map(({ text }) => `· ${text}`).join('\n'), level: 2 } },
    ],
    bottomZone: { showViewDetail: true },
    webUrl: polls!.openUrl.replace('${groupId}', String(gid)),
    pcOpen: { openType: 4 },
    isAllowForward: false,
    isAllowLaterDeal: true,
  }
  // The card is serialised here and again as a string inside `content`, so a receiver has to parse
  // twice to reach `customData`.
  const extend = JSON.stringify({ extend_type: 'universalMessage', customData })
  const content = JSON.stringify({ content: customData.digestText, extend })
  backend.messenger.post({ from: String(member), to: id, type: 'groupchat', contentType: 18, content })
}

function addPoll(call: Call) {
  const group = memberGroup(call)
  const { groups } = call.backend.messenger
  // Being a member is not enough to start a poll: its card is a chat message, so whoever may not
  // speak is refused before the form is even read.
  if (!groups.maySpeak(group.id, me(call))) throw new Refusal(403, '您已被禁言，无法发起投票')
  const poll = newPoll(call)
  // The newest poll goes first. It is stored before the card is posted, so that whoever opens the
  // card at once finds it.
  groups.changeSettings(group.id, { polls: [poll, ...(group.settings.polls ?? [])] })
  announce(call, group, poll)
  return {}
}

const path = '/zul-wh/groupapp'

/** Pages beside a chat: what its administrators decide about applications, cards and services, and its polls. */
export const groupPageRoutes: Routes = {
  [`GET ${path}/index.html`]: companyPage('群应用管理', manage),
  'GET /zul-wh/robot/index.html': companyPage('企业服务编码认证', manage),
  'GET /zul-wh/robotMarket/pc/index.html': companyPage('智能体', market),

  [`GET ${path}/group`]: call => {
    // Ids of voters and creators are turned into names for the page, so `isOwn` and `isChosen` are
    // worked out here, while the ids are still known. `isAdmin` holds for any affiliation other
    // than 'member'.
    const { settings, id, name } = memberGroup(call)
    const { hiddenApps = [], cards = [], services = [], polls = [] } = settings
    // A person who is no longer found gets an empty name, so the number of voters stays right.
    const nameOf = (member: string) => call.backend.people.get(member)?.name ?? ''
    const t = translatorFor(call)
    return {
      name,
      isAdmin: call.backend.messenger.groups.memberOf(id, me(call))?.affiliation !== 'member',
      apps: groupApps(call.backend.url).map(({ serviceCode, appName, icon }) => ({
        code: serviceCode,
        name: t(appName!),
        icon,
        isShown: !hiddenApps.includes(serviceCode!),
      })),
      cards: cards.map(card => ({ id: card.id, title: card.title, created: card.created })),
      services,
      polls: polls.map(({ options, creator, ...poll }) => ({
        ...poll,
        creator: nameOf(creator),
        isOwn: creator === me(call),
        options: options.map(({ text, voters }) => ({
          text,
          voters: voters.map(nameOf),
          isChosen: voters.includes(me(call)),
        })),
      })),
    }
  },
  [`POST ${path}/app`]: change('admin', (call, { hiddenApps }) => {
    // The setting lists the hidden applications, so one that is not in it is shown. Taking the
    // code out before appending it keeps it from being listed twice.
    const code = call.text('code')
    const others = without(hiddenApps, code)
    return { hiddenApps: call.text('isShown') === 'true' ? others : [...others, code] }
  }),
  [`POST ${path}/card/remove`]: change('admin', (call, { cards = [] }) => ({
    cards: cards.filter(({ id }) => id !== call.text('id')),
  })),
  [`POST ${path}/service`]: change('admin', (call, { services }) => {
    // Adding a code that is already there moves it to the end instead of repeating it.
    const code = call.text('code').trim()
    if (!code) throw new Refusal(400, '请输入服务编码')
    return { services: [...without(services, code), code] }
  }),
  [`POST ${path}/service/remove`]: change('admin', (call, { services }) => ({
    services: without(services, call.text('code')),
  })),
  [`POST ${path}/poll`]: addPoll,
  [`POST ${path}/poll/vote`]: change(undefined, (call, { polls = [] }) => ({
    polls: polls.map(poll => (poll.id === call.text('id') ? vote(call, poll) : poll)),
  })),
  [`POST ${path}/poll/remove`]: change(undefined, (call, { polls = [] }) => ({
    polls: polls.filter(({ id, creator }) => id !== call.text('id') || creator !== me(call)),
  })),
}
