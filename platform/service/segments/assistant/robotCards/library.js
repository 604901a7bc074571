// The company's cards for robots, as every client loads them: one script that leaves its name behind.
;(function (page) {
  // Vue must be on the page before this script runs, whereas page.vpa is first read when a choice
  // card is set up or an answer is sent.
  const { h, ref } = page.Vue

  /** What the user has made of a card goes on as his next question. */
  const answer = text => page.vpa.sendMessage({ msg: text })

  const PlainTextCard = {
    props: ['showData'],
    render() {
      return h('p', { class: 'robot-card' }, this.showData.text)
    },
  }

  const TableCard = {
    props: ['showData', 'containerWidth'],
    render() {
      const { title, columns, rows } = this.showData
      // Header and body rows share this helper, so the cells of a row must stand in the order of
      // the columns.
      const line = (tag, cells) =>
        h(
          'tr',
          cells.map(cell => h(tag, cell)),
        )
      return h('div', { class: 'robot-card', style: { maxWidth: `${this.containerWidth}px` } }, [
        h('b', title),
        h('table', [line('th', columns), rows.map(row => line('td', row))]),
      ])
    },
  }

  const EchartsCard = {
    props: ['showData'],
    render() {
      // The greatest value gets a bar of 60% and the others their share of it: with 12, 7 and 3
      // the widths are 60%, 35% and 15%.
      const most = Math.max(...this.showData.bars.map(({ value }) => value))
      const bar = ({ name, value }) =>
        h('li', [h('span', name), h('i', { style: { width: `${(60 * value) / most}%` } }), value])
      return h('div', { class: 'robot-card' }, [
        h('b', this.showData.title),
        h('ul', this.showData.bars.map(bar)),
      ])
    },
  }

  const FormCard = {
    props: ['showData'],
    setup({ showData }) {
      const values = ref({})
      const field = name =>
        h('label', [name, h('input', { onInput: ({ target }) => (values.value[name] = target.value) })])
      // Goes through the declared fields, not the typed values, so the order is fixed and an
      // untouched field is sent empty, as in 姓名：李四，公司：.
      const send = () =>
        answer(showData.fields.map(name => `${name}：${values.value[name] ?? ''}`).join('，'))
      return () =>
        h('div', { class: 'robot-card' }, [
          h('b', showData.title),
          showData.fields.map(field),
          h('button', { class: 'fs-btn theme-btn', onClick: send }, showData.button),
        ])
    },
  }

  // Makes both choice cards: the single one sends a name as soon as it is pressed, the multiple
  // one collects names until its button is pressed.
  const choice = isMultiple => ({
    props: ['showData'],
    setup({ showData }) {
      // Read during setup, as the shared cards need not exist yet when this script loads.
      const { CommonCard } = page.vpa.__shared.cards
      const chosen = ref(new Set())
      function pick(index) {
        const name = showData.options[index]
        if (!isMultiple) return answer(name)
        // delete returns false for a name that was not chosen, which is then added; a second press
        // therefore takes it out again. The answer lists names in the order they were picked.
        if (!chosen.value.delete(name)) chosen.value.add(name)
      }
      const confirm = { text: showData.button, onClick: () => answer([...chosen.value].join('、')) }
      const SAData = isMultiple ? { operation: { buttons: [confirm] } } : undefined
      const listData = showData.options.map(name => ({ name }))
      const type = isMultiple ? 'checkbox' : 'list'
      return () =>
        h(CommonCard, {
          style: { margin: 0 },
          type,
          text: showData.title,
          listData,
          SAData,
          listItemClick: pick,
        })
    },
  })

  // Answers refer to these names, such as robotCard.TableCard, so renaming one here breaks the
  // answer that points to it.
  page.robotCard = {
    PlainTextCard,
    TableCard,
    EchartsCard,
    FormCard,
    VPAListSelectCard: choice(false),
    VPAListMultipleCard: choice(true),
  }
})(globalThis)
