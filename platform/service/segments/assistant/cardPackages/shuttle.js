// Books a seat in the company's evening bus.
/* global vpa, api */
import { h, ref } from 'vue'

/**
 * The three languages need the same keys, because the card looks them up by name; the words in
 * double braces are filled in from the values given to `t`.
 */
const texts = {
  zhs: {
    title: '下班班车',
    seats: '余 {{seats}} 座',
    book: '预订',
    choose: '请先选择班次',
    question: '预订 {{time}} 开往{{line}}的班车？',
    booked: '已预订 {{time}} 的班车，请提前 5 分钟到 1 层东门',
    riders: '同行的同事',
    route: '路线图',
    rules: '乘车须知',
    rulesText: '请出示工牌上车。\n临时有事请提前 30 分钟取消。',
    site: '主页',
    trip: '我的行程',
    manual: '班车管理办法（2026 版）',
  },
  zht: {
    title: '下班班車',
    seats: '餘 {{seats}} 座',
    book: '預訂',
    choose: '請先選擇班次',
    question: '預訂 {{time}} 開往{{line}}的班車？',
    booked: '已預訂 {{time}} 的班車，請提前 5 分鐘到 1 層東門',
    riders: '同行的同事',
    route: '路線圖',
    rules: '乘車須知',
    rulesText: '請出示工牌上車。\n臨時有事請提前 30 分鐘取消。',
    site: '主页',
    trip: '我的行程',
    manual: '班車管理辦法（2026 版）',
  },
  en: {
    title: 'Evening bus',
    seats: '{{seats}} seats left',
    book: 'Book',
    choose: 'Choose a bus first',
    question: 'Book the {{time}} bus to {{line}}?',
    booked: 'The {{time}} bus is booked. Please be at the east gate 5 minutes earlier',
    riders: 'Who else goes',
    route: 'Route',
    rules: 'Before you ride',
    rulesText: 'Please show your badge.\nCancel at least 30 minutes before.',
    site: 'Website',
    trip: 'My trip',
    manual: 'Evening bus: the rules (2026)',
  },
}

/** `home`: where the package lies. */
export default home => ({
  props: ['id', 'data'],
  // The props are taken apart once, so the card keeps the departures and riders that it was
  // created with.
  setup({ id, data }) {
    const { cards } = vpa.__shared
    const { ui, util, Link, EmptyUserAvatar } = vpa
    const { t } = vpa.useTranslation(texts)

    // The departure ticked in the list, undefined until then.
    const chosen = ref()
    // A booking kept from before makes the card open as a ticket straight away.
    const booked = ref(util.getData('shuttle'))
    const showsRules = ref(false)
    // Empty until the file system confirms that the picture exists, so the route button appears
    // only when there is something to show.
    const route = ref('')
    // `home` is joined directly with the file name, so it has to end with a slash.
    const picture = `${home}route.svg`
    api.require('fs').exist({ path: picture }, found => (route.value = found?.exist ? picture : ''))

    // Without a ticked departure there is only a toast. Otherwise the dialog asks first, and the
    // booking is made in its `success` callback alone.
    function book() {
      if (!chosen.value) return ui.Toast(t('choose'))
      const { time, line } = chosen.value
      ui.Dialog({
        title: t('title'),
        message: t('question', { time, line }),
        btnOkText: t('book'),
        // Setting `booked` turns the choice into the ticket, `setData` keeps it for the next time
        // the card is created, and the scroll brings the changed card into view.
        success() {
          booked.value = { time, line }
          util.setData('shuttle', booked.value)
          util.scrollToBottom(100)
        },
      })
    }

    // The whole row is given to `t`, which takes `seats` from it: a row with 18:30 and 3 seats
    // ends in "3 seats left" in English.
    const departure = row => `${row.time}  ${row.line}  ${t('seats', row)}`
    const riders = () =>
      h('div', { class: 'shuttle-row' }, [
        h(EmptyUserAvatar),
        h(cards.GroupAvatar, { userInfo: data.riders }),
        t('riders'),
      ])
    const links = () =>
      h('div', { class: 'shuttle-row' }, [
        route.value &&
          h('button', { onClick: () => vpa.previewImage({ urls: [picture], current: picture }) }, t('route')),
        h('button', { onClick: () => (showsRules.value = true) }, t('rules')),
        h(Link, { to: data.site }, () => t('site')),
      ])

    const sources = () => {
      const found = [{ id: '1', title: t('manual'), url: data.site }]
      return h(cards.DocumentSource, { data: found })
    }

    // The riders and links go into the card's slot below the list, so they vanish with it once a
    // seat is booked.
    const choice = () => [
      h(cards.SimpleText, { id, data: { text: data.text } }),
      h(
        cards.CommonCard,
        {
          type: 'radio',
          color: 'green',
          text: t('title'),
          listData: data.departures,
          listBody: departure,
          // The list reports only the position, so it has to show `departures` in the order in
          // which they are looked up here.
          listItemClick: index => (chosen.value = data.departures[index]),
          SAData: { operation: { buttons: [{ text: t('book'), onClick: book }] } },
        },
        () => [riders(), links()],
      ),
    ]
    const ticket = () => {
      const show = { text: t('rules'), onClick: () => (showsRules.value = true) }
      const text = t('booked', booked.value)
      return h(cards.OpenApp, {
        id,
        data: { text, title: { text: t('trip') }, operation: { buttons: [show] } },
      })
    }
    // The popup does not own its state: `onInput` writes its closing back to `showsRules`, without
    // which it would stay open.
    const rules = () =>
      h(
        ui.Popup,
        { value: showsRules.value, title: t('rules'), onInput: shown => (showsRules.value = shown) },
        () => h('p', { class: 'shuttle-rules' }, t('rulesText')),
      )

    // The sources and the rules stand outside the choice, because the ticket has a button for the
    // rules as well.
    return () => h('div', [booked.value ? ticket() : choice(), sources(), rules()])
  },
})
