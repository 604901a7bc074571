// In his own browser a member has to say who he is before a page of the company opens.
{
  const wanted = new URL(address.get('to') ?? '/', location.origin)
  const signIn = form({
    fields: [
      {
        name: 'username',
        label: t('手机号、邮箱或账号'),
        autocomplete: 'username',
        required: true,
        autofocus: true,
      },
      {
        name: 'password',
        label: t('密码'),
        kind: 'password',
        autocomplete: 'current-password',
        required: true,
      },
    ],
    submitText: t('登录'),
    async submit(values) {
      await ask('/sign-in/', values)
      location.replace(wanted.origin === location.origin ? wanted : '/')
    },
  })
  document.body.prepend(bar(t('登录')), h('main', null, h('div', { class: 'box narrow' }, signIn)))
}
