/*
 * Holds the texts of the legal and help pages and turns them into complete HTML documents. `page`
 * binds a title and its sections to a function that builds the markup when called, and `documents`
 * maps routes to such functions. The help texts also supply the paragraphs of the manual that the
 * seed stores under `MANUAL`.
 */
import type { Pages } from '../core/index.ts'

/**
 * Used twice: the seed stores the manual under this path, and `getHelp` returns it to the app.
 */
export const MANUAL = '/uploads/file/manual.docx'

/** Paragraphs by heading. */
type Sections = Record<string, string>

const TERMS: Sections = {
  服务内容: '本应用为学校提供通知、请假、训练、考勤等日常功能，具体项目以学校开通的为准。',
  账号使用: '账号仅限本人使用。请妥善保管密码，发现异常登录时及时修改密码并退出其他设备。',
  行为规范: '请勿发布广告、辱骂他人或侵犯他人权益的内容。违规内容经核实后将被删除。',
  终止服务: '您可以随时在“我的账号”中注销账号，注销后相关数据无法恢复。',
}

const PRIVACY: Sections = {
  我们收集什么: '姓名、手机号、所在班级，以及您主动提交的文字、图片和录音。',
  权限的用途: '摄像头用于拍照和扫码，麦克风用于语音消息，位置仅用于考勤和位置照片。您可以在“设置”中查看。',
  未成年人保护: '学生的信息只向其监护人和学校的相关教职工展示，不用于任何商业推广。',
  您的权利: '您可以更正个人信息或注销账号，有疑问请联系客服中心。',
}

/**
 * Shared by the help page and the manual, so an edit here changes both.
 */
export const HELP: Sections = {
  登录: '使用学校发放的账号或手机号登录。忘记密码时，可凭短信验证码重置。',
  工作台: '请假、训练、考勤、报修等功能都在工作台，显示哪些取决于您的岗位。',
  消息: '待办和通知汇总在主页的消息框中，点击即可前往处理。',
  遇到问题: '在“我的”中打开客服中心，附上截图提交反馈，答复会显示在反馈列表里。',
}

const STYLE =
  'body{margin:0;padding:8px 20px 32px;font:15px/1.7 system-ui,sans-serif;color:#5d6472}' +
  'h1,h2{color:#1f2430}h1{font-size:22px}h2{margin:20px 0 4px;font-size:16px}p{margin:0}'

/**
 * Sections appear in the order they are written. The teacher terms spread `TERMS` first, so their
 * extra section comes last.
 */
const page = (title: string, sections: Sections) => () =>
  '<!doctype html><html lang="zh-CN"><meta charset="utf-8"><meta name="viewport" content="width=device-width">' +
  `<title>${title}</title><style>${STYLE}</style><h1>${title}</h1>` +
  Object.entries(sections)
    .map(([heading, paragraph]) => `<h2>${heading}</h2><p>${paragraph}</p>`)
    .join('')

export const documents: Pages = {
  'GET /agreement/oaapp.html': page('服务协议', TERMS),
  'GET /agreement/oaapp2.html': page('隐私政策', PRIVACY),
  'GET /agreement/pellaby.html': page('教师服务协议', {
    ...TERMS,
    注册申请: '请填写真实的姓名、手机号和任教信息。',
  }),
  'GET /agreement/pellaby2.html': page('教师隐私政策', PRIVACY),
  'GET /agreement/complain.html': page('投诉须知', {
    受理范围: '对本应用的功能或客服的服务不满意，都可以投诉。',
    如何填写: '请写明时间和经过，并尽量附上截图。',
    答复时间: '我们会在三个工作日内答复，请在投诉历史中查看。',
  }),
  'GET /agreement/denounce.html': page('举报须知', {
    受理范围: '群聊或微课中的广告、欺凌、不实信息和侵权内容。',
    为您保密: '被举报人不会知道举报来自何人。',
    如实举报: '请提供真实的情况和证据，核实结果会显示在举报历史中。',
  }),
  'GET /docs/teacher': page('帮助中心', HELP),
}
