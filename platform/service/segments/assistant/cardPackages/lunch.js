// Orders lunch in the canteen. Made for every client of the company, by the names that each of them offers.
/* global Vue, vpa, api, pemmoLight */
const texts = {
  zhs: {
    order: '订餐',
    ordered: '已订',
    soldOut: '售完',
    question: '确定订“{{dish}}”吗？',
    done: '{{name}}，您的午餐已订好',
    cancel: '再看看',
    menu: '一周菜单',
    note: '加备注',
    say: '请写下您的备注，例如“少辣”',
    noted: '已备注：{{note}}',
  },
  zht: {
    order: '訂餐',
    ordered: '已訂',
    soldOut: '售完',
    question: '確定訂「{{dish}}」嗎？',
    done: '{{name}}，您的午餐已訂好',
    cancel: '再看看',
    menu: '一週菜單',
    note: '加備註',
    say: '請寫下您的備註，例如「少辣」',
    noted: '已備註：{{note}}',
  },
  en: {
    order: 'Order',
    ordered: 'Ordered',
    soldOut: 'Sold out',
    question: 'Order “{{dish}}”?',
    done: '{{name}}, your lunch is ordered',
    cancel: 'Not yet',
    menu: 'This week',
    note: 'Add a Note',
    say: 'Write your note, for example “less spicy”',
    noted: 'Noted: {{note}}',
  },
}

/**
 * The day is part of the key, so an order is remembered until midnight and the next day starts
 * without one.
 */
const today = 'lunch-' + new Date().toDateString()

/**
 * Vue is taken from the global when the function is called, and not imported.
 */
export default function () {
  const h = Vue.h
  return {
    props: ['id', 'data', 'vpaUIResourceID', '_keepNext'],
    // The order is read synchronously, so the first drawing already shows what was ordered today.
    // `name` and `host` stay empty until their callbacks answer.
    data() {
      return { name: '', host: '', ordered: api.getPrefs({ key: today, sync: true }) }
    },
    // With `_keepNext` set, this card stands for the note that the user has just written; the
    // capture is ended at once, so that later messages go to the assistant again.
    created() {
      const self = this
      if (this._keepNext) vpa.disposeNext()
      pemmoLight.getInitParams(function (param) {
        self.name = param.userInfo.name
      })
      vpa.getDomain().then(function (host) {
        self.host = host
      })
    },
    methods: {
      /** What the user writes next is for the kitchen, and not for the assistant. */
      note() {
        // The card's own resource id goes along, so that the next message comes back to this card,
        // which then draws it as a note.
        vpa.keepNext({ dish: this.ordered }, this.vpaUIResourceID)
        vpa.setInputMode('keyboard')
        api.toast({ msg: vpa.useTranslation(texts).t('say'), location: 'middle' })
      },
      // Nothing is stored until the user confirms.
      order(dish) {
        const self = this
        const t = vpa.useTranslation(texts).t
        const question = {
          title: t('order'),
          msg: t('question', { dish }),
          buttons: [t('cancel'), t('order')],
        }
        // The buttons are counted from 1, so 2 is "order"; cancelling or any other answer leaves
        // everything as it was.
        api.confirm(question, function (answer) {
          if (answer.buttonIndex !== 2) return
          self.ordered = dish
          // Setting `ordered` redraws this card; the stored value is what a card opened later
          // today starts from.
          api.setPrefs({ key: today, value: dish })
          api.toast({ msg: t('done', { name: self.name }), location: 'middle' })
        })
      },
    },
    render() {
      const self = this
      const t = vpa.useTranslation(texts).t
      const cards = vpa.__shared.cards
      // The reply to a note has only the text to show, so it returns before `dishes` is read.
      if (this._keepNext) {
        const text = t('noted', { note: this.data.text })
        return h(cards.AvatarTextWrapper, function () {
          return text
        })
      }
      const rows = this.data.dishes.map(function (dish) {
        const isOrdered = self.ordered === dish.name
        // An existing order goes before the stock: a dish ordered earlier reads "ordered" even
        // when `left` is now 0. Once any dish is ordered, all the buttons are disabled, which
        // keeps it to one lunch a day.
        const label = isOrdered ? 'ordered' : dish.left ? 'order' : 'soldOut'
        const button = {
          class: 'fs-btn',
          disabled: Boolean(self.ordered) || !dish.left,
          onClick() {
            self.order(dish.name)
          },
        }
        return h('li', { style: 'display: flex; align-items: center; gap: 8px; padding: 6px 12px' }, [
          h('span', { style: 'flex: 1' }, dish.name + '  ¥' + dish.price),
          h('button', button, t(label)),
        ])
      })
      const menu = {
        text: t('menu'),
        param: { appParams: { actionCode: 'openurl', params: { url: this.host } } },
      }
      // Offered only after an order, since the note is sent with the ordered dish.
      const note = { text: t('note'), onClick: this.note }
      return h('div', [
        h(cards.SimpleText, { id: this.id, data: { text: this.data.text } }),
        h('section', { style: 'margin: 8px 0 0 36px; border-radius: 8px; background: var(--fs-bg-pane)' }, [
          h(cards.CardHeaderBG, { text: t('order'), color: 'orange' }),
          h('ul', { style: 'padding: 6px 0' }, rows),
          h(cards.SmartAction, { data: { operation: { buttons: self.ordered ? [note, menu] : [menu] } } }),
        ]),
      ])
    },
  }
}
