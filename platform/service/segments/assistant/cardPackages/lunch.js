// Orders lunch in the canteen. Made for every client of the company, by the names that each of them offers.
/* global Vue, vpa, api, pemmoLight */
const texts = {
  zhs: {
    order: '订餐',
    ordered: '已订',
    soldOut: '售完',
    question: '确定订“<%=dish%>”吗？',
    done: '<%=name%>，您的午餐已订好',
    cancel: '再看看',
    menu: '一周菜单',
  },
  zht: {
    order: '訂餐',
    ordered: '已訂',
    soldOut: '售完',
    question: '確定訂「<%=dish%>」嗎？',
    done: '<%=name%>，您的午餐已訂好',
    cancel: '再看看',
    menu: '一週菜單',
  },
  en: {
    order: 'Order',
    ordered: 'Ordered',
    soldOut: 'Sold out',
    question: 'Order “<%=dish%>”?',
    done: '<%=name%>, your lunch is ordered',
    cancel: 'Not yet',
    menu: 'This week',
  },
}

const today = 'lunch-' + new Date().toDateString()

export default function () {
  const h = Vue.h
  return {
    props: ['id', 'data', 'dishes'],
    data() {
      return { name: '', host: '', ordered: api.getPrefs({ key: today, sync: true }) }
    },
    created() {
      const self = this
      pemmoLight.getInitParams(function (param) {
        self.name = param.userInfo.name
      })
      vpa.getDomain().then(function (host) {
        self.host = host
      })
    },
    methods: {
      order(dish) {
        const self = this
        const t = vpa.useTranslation(texts).t
        const question = {
          title: t('order'),
          msg: t('question', { dish }),
          buttons: [t('cancel'), t('order')],
        }
        api.confirm(question, function (answer) {
          if (answer.buttonIndex !== 2) return
          self.ordered = dish
          api.setPrefs({ key: today, value: dish })
          api.toast({ msg: t('done', { name: self.name }), location: 'middle' })
        })
      },
    },
    render() {
      const self = this
      const t = vpa.useTranslation(texts).t
      const cards = vpa.__shared.cards
      const rows = this.data.dishes.map(function (dish) {
        const isOrdered = self.ordered === dish.name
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
      return h('div', [
        h(cards.SimpleText, { id: this.id, data: { text: this.data.text } }),
        h('section', { style: 'margin: 8px 0 0 36px; border-radius: 8px; background: var(--fs-bg-pane)' }, [
          h(cards.CardHeaderBG, { text: t('order'), color: 'orange' }),
          h('ul', { style: 'padding: 6px 0' }, rows),
          h(cards.SmartAction, { data: { operation: { buttons: [menu] } } }),
        ]),
      ])
    },
  }
}
