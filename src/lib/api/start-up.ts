import { operationsOf } from './operation'

/**
 * The requests that the App and the home page make by themselves. They are separate from the others, which aren't
 * loaded with the first screen.
 */
export const api = operationsOf({
  getSchool: 'GET /Unit.Member/getSchool',
  pwdLogin: 'GET /Unit.Member/pwdLogin',
  wxLogin: 'GET /Unit.Member/wxLogin',
  appleLogin: 'GET /Unit.Member/appleLogin',
  getMsgList: 'GET /Chat/getMsgList',
  chatMessage: 'POST /Chat/chatMessage',
  chatConfig: 'POST /Chat/chatConfig',
  noticeList: 'GET /Electronic.Notice/index',
  checkList: 'GET /Electronic.Check/index',
  circleList: 'GET /Electronic.Circle/index',
  getMessage: 'GET /Message/index',
  clockinIndex: 'GET /Electronic.Clockin/index',
  semesterIndex: 'GET /Unit.Semester/index',
  bureauNoticeIndex: 'GET /Electronic.BureauNotice/index',
})
