import { refuse, text } from '../core/index.ts'
import type { Family } from '../core/index.ts'
import { unbind } from './profile.ts'

export const bindings: Family = {
  // There is no real platform in the demo, so the authorization code itself serves as the account's key.
  'POST /Unit.Member/bindWeixin': ({ params, school: { weixin }, member }) => {
    const { uniquecode } = member
    const wxkey = text(params.code) || refuse('微信授权失败')
    if ((weixin.get(wxkey) ?? uniquecode) !== uniquecode) refuse('该微信已绑定其他账号')
    unbind(weixin, member)
    weixin.set(wxkey, uniquecode)
    return { wxkey }
  },

  'GET /Unit.Member/getOfficalQRUrl': ({ origin }) => `${origin}/uploads/soft/dellby/official.jpg`,
}
