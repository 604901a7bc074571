/** What a message says that brings somebody's card. Other clients read every field, the empty ones too. */
export const contactCard = ({ id, name, avatar }: { id: string; name: string; avatar: string }) => ({
  backgroundColor: '',
  checkQz: false,
  content: name,
  extend_type: 'cardMessage',
  from_id: id,
  from_name: name,
  from_type: '0',
  icon: avatar,
  markImg: '',
  qz_id: '',
  qz_name: '',
  show_img: '',
  textColor: '',
  title: name,
  url: '',
})
