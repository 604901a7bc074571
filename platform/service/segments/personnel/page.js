// What the company knows of the member, and what he keeps up to date himself.
{
  const details = '/rzk-node/platform/details'
  const edit = ({ email }) =>
    openForm({
      title: t('编辑'),
      fields: [
        { name: 'email', label: t('邮箱'), kind: 'email', value: email, required: true, autofocus: true },
      ],
      submitText: t('保存'),
      async submit(values) {
        // The order matters: if saving fails, the page is neither reloaded nor the success
        // reported.
        await ask(details, values)
        await refresh()
        say(t('已保存'))
      },
    })
  // edit may use refresh although it is defined further up, because its submit runs only after
  // this line has been reached.
  const refresh = show(
    () => ask(details),
    found => [
      bar(
        t('我的信息'),
        mainButton(t('编辑'), () => edit(found)),
      ),
      h(
        'main',
        null,
        box(
          h('div', { class: 'row' }, face(found), h('b', null, found.name)),
          facts(found.facts),
          h('p', { class: 'text note' }, t('部门、职务和手机号由人事部门维护，有变动请联系他们。')),
        ),
      ),
    ],
  )
}
