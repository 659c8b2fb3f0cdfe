/** Those that the App and its first screen ask for before anybody has tapped anything. */
export const startUp = {
  getSchool: 'GET /Unit.Member/getSchool',
  pwdLogin: 'GET /Unit.Member/pwdLogin',
  wxLogin: 'GET /Unit.Member/wxLogin',
  appleLogin: 'GET /Unit.Member/appleLogin',
  getMsgList: 'GET /Chat/getMsgList',
  chatMessage: 'POST /Chat/chatMessage',
  noticeList: 'GET /Electronic.Notice/index',
  checkList: 'GET /Electronic.Check/index',
  circleList: 'GET /Electronic.Circle/index',
  getMessage: 'GET /Message/index',
  clockinIndex: 'GET /Electronic.Clockin/index',
  bureauNoticeIndex: 'GET /Electronic.BureauNotice/index',
} as const
