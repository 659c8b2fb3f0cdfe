import type { BarButton, PageRoute, TabItem } from '@/runtime/pages'

/** How a screen differs from the default. Most only have a title. */
interface Look {
  navigationStyle?: 'custom'
  enablePullDownRefresh?: boolean
  buttons?: BarButton[]
  bounce?: 'none'
}

type Screen = string | [title: string, look: Look]

const mainPages: Record<string, Screen> = {
  'pages/index/index': ['Torvane', { navigationStyle: 'custom', enablePullDownRefresh: true }],
  'pages/lesson/lesson': ['微课', { navigationStyle: 'custom' }],
  'pages/workbench/workbench': '工作台',
  'pages/contact/index': '通讯录',
  'pages/mine/mine': ['我的', { navigationStyle: 'custom' }],
  'pages/login/login': ['登录', { navigationStyle: 'custom' }],
  'pages/error': '',
}

/** Players, which are shown in full screen rather than as normal pages. */
const playerPages = ['pages/lesson/lesson', 'pages_index/lesson/player']

/** Pages that belong to the platform. They have no title or style here. */
const platformPages = ['pages/platform/actionsheet', 'pages/platform/pdfviewer']

const folders: Record<string, Record<string, Screen>> = {
  pages_index: {
    'lesson/search': ['', { navigationStyle: 'custom' }],
    'lesson/mine': ['', { navigationStyle: 'custom' }],
    'lesson/other': ['', { navigationStyle: 'custom' }],
    'lesson/setting': '编辑资料',
    'lesson/note': '编辑简介',
    'lesson/label': '编辑标签',
    'lesson/publish': '发布视频',
    'lesson/groupname': '视频合集',
    'lesson/player': ['视频播放', { navigationStyle: 'custom' }],
    'lesson/focuslist': '我的关注',
    'message/message': '消息',
    'message/chat': ['消息', { navigationStyle: 'custom' }],
    'message/groupset': '信息管理',
    'message/group': '',
    'message/location': '打卡',
    'contact/detail': '通讯录',
    'leave/index': '请销假',
    'leave/leave': ['请假列表', { enablePullDownRefresh: true }],
    'leave/approval': '审批列表',
    'leave/ccer': '抄送列表',
    'leave/askleave': '申请请假',
    'leave/releave': '申请续假',
    'leave/list': '审批抄送人',
    'homework/homework': 'Keldor训练',
    'homework/submit': '普通任务',
    'homework/detail': '任务详情',
    'homework/detail2': '任务详情',
    'homework/editImage': '批改',
    'homework/detail-goods': '优秀作业',
    'smartCampus/smartCampus': '校务平台',
    'smartCampus/detail': '',
    'classroom/index': '翻转课堂',
    'homework/stat': 'Keldor训练',
    'smartCampus/stat': '校务平台',
    more: '更多科室',
    'bureau/index': '',
    'bureau/detail': '发布',
  },
  pages_mine: {
    selfMessage: '我的账号',
    nickname: '修改昵称',
    tel: '更换手机号',
    password: '重置密码',
    weixin: '绑定微信',
    pushercode: '绑定推送码',
    agreement: '',
    message: '消息列表',
    moredevice: '已登录设备',
    setting: '设置',
    'bug/bug': '问题反馈',
    'bug/add': '提交问题',
    photo: '个人照片',
    help: '',
    app: '下载APP',
    register: '新用户注册',
    'kefu/kefu': ['客服中心', { navigationStyle: 'custom' }],
    'kefu/question': '问题详情',
    'kefu/add': '投诉',
    'kefu/history': '历史',
    gradesubject: '年级学科',
    apple: '绑定Apple账号',
    'vantor/index': 'Orlin运动',
    'vantor/test2': 'Orlin运动',
    'vantor/result': '运动报告',
    'vantor/deviceother': ['设备管理', { buttons: [{ type: 'menu' }] }],
  },
  pages_work: {
    'visitor/visitor': '来访审批',
    'visitor/index': '来访登记',
    'visitor/add': '来访预约',
    'visitor/appoint': '我的预约',
    'salary/salary': '薪资查询',
    'salary/salaryDetail': '薪资明细',
    'salary/attendanceDetail': '考勤明细',
    'mailbox/mailbox': '家校信箱',
    'mailbox/letters': '写信',
    'repair/add': '我要报修',
    'repair/repair': '报修列表',
    stat: '数据中心',
    'supervision/index': '',
    'supervision/detail': '',
    'supervision/projectList': '督导评价',
    'teaching/index': '',
    'teaching/itemlist': '',
    'teaching/lessonAdd': '添加章节',
    'teaching/lessonDetail': '详情',
    'teaching/menuList': '',
    'teaching/detail': ['', { navigationStyle: 'custom' }],
    'teaching/projectList': '教学评价',
    'teaching/resourceIndex': '列表',
    'teaching/resourceDetail': '详情',
    'teaching/addother': '添加',
    'rule/index': '细则列表',
    'rule/add': '细则要求',
    'rule/detail': '细则详情',
    'clock/index': ['打卡服务', { navigationStyle: 'custom' }],
    'clock/ruleList': '打卡设置',
    'clock/ruleDetail': '打卡详情',
    'clock/ruleAdd': '打卡设置',
    'clock/person': '选择人员',
    'clock/detail': '',
    'clock/detailPerson': '',
    'clock/timeList': '打卡时间',
    'clock/timeAdd': '添加打卡时间',
    'clock/timeDetail': '打卡时间',
    'clock/location': '打卡位置',
    'clock/locationDetail': '打卡地点',
    'clock/photo': '拍照',
    'clock/mapfence': '电子围栏',
    'score/score': '成绩查询',
    'score/detail': '成绩详情',
    'score/analyse': '成绩分析',
    'score/gradeDetail': '成绩详情',
    'score/gradeAnalyse': '成绩分析',
    'score/stuDetail': '成绩详情',
    'score/stuAnalyse': '成绩分析',
  },
  pages_teach: {
    'tasklist/tasklist': '校务清单',
    'tasklist/detail': '校务清单',
    'job/job': '工作日志',
    'job/detail': '日志详情',
    'task/index': '任务列表',
    'task/publish': '任务计划',
    'task/taskitem': '分配详情',
    'task/taskdetail': '任务详情',
    'task/taskman': '任务负责人',
    'task/addman': '添加负责人',
    'classnotice/index': '班校通知',
    'classnotice/detail': '班校通知',
    'today/index': '专题训练',
    'today/detail': '专题训练',
    'today/detail2': '专题训练',
    'plan/index': '今日课堂',
    'plan/add': ['今日课堂', { enablePullDownRefresh: false }],
    'plan/look': '班级课堂',
    'prepare/index': '课堂资源',
    'prepare/detail': '课堂资源',
    'prepare/add': '添加资源',
    'today/add': '专题训练',
    'classnotice/add': '班校通知',
    'classes/index': '班级管理',
    'classes/add': '创建班级',
    'classes/join': '加入班级',
    'classes/mems': '',
    'classes/import': '导入学生',
    'classes/batch': '添加教师',
    'classes/stureg': '班级学生注册',
    'classes/studentOut': '学生流失上报',
    'classes/record': ['学习记录', { buttons: [{ text: '切换', fontSize: '16px', width: '60px' }] }],
    stat: '数据中心',
    teachstat: '数据中心',
  },
  pages_tool: {
    sharepwd: '教学辅助',
    sendfile: '文件投送',
    'countday/countday': '倒计日',
    'countday/add': '倒计日',
    'enroll/enroll': '报名服务',
    'enroll/add': '报名',
    'enroll/notice': '报名公告',
    'enroll/noticedetail': '报名公告',
    'pay/index': '校园支付',
    'pay/add': '发起收款',
    'pay/personSelect': '选择人员',
    'pay/detail-teach': '支付服务',
    'pay/detail-stu': '支付服务',
    'pay/detail-data': '查看详情',
    'pay/detail-view': '查看详情',
    'pay/refund': '申请退款',
    filelist: '文件列表',
    'pay/other': '其他支付方式',
  },
  pages_study: {
    'timetable/timetable': ['课程表', { bounce: 'none' }],
    'timetable/setting': '课程设置',
    'incourse/incourse': ['本校资源', { enablePullDownRefresh: false }],
    'incourse/detail': ['', { enablePullDownRefresh: false }],
    'incourse/pdfviewer': ['文件预览', { enablePullDownRefresh: false }],
    'incourse/pptviewer': ['文件预览', { enablePullDownRefresh: false }],
    'outclass/outclass': ['共享资源', { enablePullDownRefresh: false }],
    'outclass/detail': ['共享资源', { enablePullDownRefresh: false }],
    'outclass/detail2': ['共享资源', { enablePullDownRefresh: false }],
    'outclass/detail3': ['共享资源', { enablePullDownRefresh: false }],
    'testpaper/testpaper': '推荐试卷',
    'question/question': '错题分析',
    'goodclass/goodclass': '优质课堂',
    'space/space': '个人空间',
  },
  'uni_modules/qor-ui/pages': {
    input: '文件选择',
  },
}

const tabs: TabItem[] = [
  tab('pages/index/index', '主页', 'index'),
  tab('pages/lesson/lesson', '微课', 'lesson'),
  tab('pages/workbench/workbench', '工作台', 'grid'),
  tab('pages/contact/index', '通讯录', 'contact'),
  tab('pages/mine/mine', '我的', 'mine'),
]
/** The position of the contacts tab, which has a badge for unread messages. */
export const CONTACT_TAB = 3

function tab(pagePath: string, text: string, icon: string): TabItem {
  const iconPath = `/static/images/${icon}.png`
  return { pagePath, text, iconPath, selectedIconPath: iconPath.replace('.png', '_after.png') }
}

export const appConfig = {
  appname: 'Torvane',
  entryPagePath: tabs[0].pagePath,
  backgroundColor: '#FFFFFF',
  pageOrientation: 'portrait',
  softinputMode: 'adjustPan',
  scrollIndicator: 'none',
  navigationBar: {
    backgroundColor: '#FFFFFF',
    titleColor: '#000000',
    titleText: 'TorvaneQuistral',
    type: 'default',
  },
  /** In ms. For calls without their own time-out. */
  networkTimeout: { request: 60000, connectSocket: 60000, uploadFile: 60000, downloadFile: 60000 },
  tabBar: {
    position: 'bottom',
    shown: true,
    selectedIndex: 0,
    height: '50px',
    backgroundColor: '#ffffff',
    borderStyle: 'black',
    fontSize: '12px',
    iconWidth: '24px',
    spacing: '3px',
    color: '#7A7E83',
    selectedColor: '#5784F7',
    list: tabs,
  },
  locale: 'zh-Hans',
}

interface PageStyle extends Look {
  navigationBarTitleText: string
}

interface PageEntry {
  path: string
  /** Missing for the platform's own pages. */
  style?: PageStyle
}

function entries(screens: Record<string, Screen>): PageEntry[] {
  return Object.entries(screens).map(([path, screen]) => {
    const [navigationBarTitleText, look] = typeof screen === 'string' ? [screen, {}] : screen
    return { path, style: { navigationBarTitleText, ...look } }
  })
}

/** The pages by folder, as returned by `getPages`. */
export const pagesConfig = {
  pages: [...entries(mainPages), ...platformPages.map((path): PageEntry => ({ path }))],
  subPackages: Object.entries(folders).map(([root, screens]) => ({ root, pages: entries(screens) })),
  /** When one of these pages is open, the screens of its folders are loaded in advance. */
  preloadRule: {
    'pages/index/index': { network: 'all', packages: ['pages_index', 'pages_teach', 'pages_tool'] },
    'pages/workbench/workbench': { network: 'all', packages: ['pages_work', 'pages_teach'] },
    'pages/mine/mine': { network: 'all', packages: ['pages_mine', 'pages_tool'] },
  },
  globalStyle: {
    navigationBarTextStyle: 'black',
    navigationBarTitleText: appConfig.navigationBar.titleText,
    navigationBarBackgroundColor: '#FFFFFF',
    backgroundColor: '#FFFFFF',
    pageOrientation: 'portrait',
    app: { popGesture: false, background: '#FFFFFF', softinputMode: 'adjustPan', scrollIndicator: 'none' },
  },
  /** Sound continues when the user leaves the app. */
  requiredBackgroundModes: ['audio'],
  tabBar: {
    color: appConfig.tabBar.color,
    selectedColor: appConfig.tabBar.selectedColor,
    borderStyle: appConfig.tabBar.borderStyle,
    backgroundColor: appConfig.tabBar.backgroundColor,
    list: tabs.map((item) => ({
      ...item,
      iconPath: item.iconPath.slice(1),
      selectedIconPath: item.selectedIconPath.slice(1),
    })),
  },
  condition: { current: 0, list: [{ name: '', path: '', query: '' }] },
  router: {},
}

interface RouteEntry extends PageRoute {
  isNative?: true
  /** Whether it is a root page, from which one can't go back to another page of the app. */
  isQuit?: true
  isEntry?: true
}

const DEFAULT_MENU: BarButton = { type: 'menu', text: '', fontSize: '27px' }

function routeEntry({ path, style }: PageEntry): RouteEntry {
  const { navigationBarTitleText: titleText, buttons, ...look } = style ?? {}
  const route: RouteEntry = { path, titleText, ...look }
  if (buttons)
    route.buttons = buttons.map((button) =>
      button.type === 'menu' ? { ...DEFAULT_MENU, ...button } : button,
    )
  const tabBarIndex = tabs.findIndex((item) => item.pagePath === path)
  if (tabBarIndex >= 0) Object.assign(route, { isTabBar: true, tabBarIndex, isQuit: true })
  if (path === appConfig.entryPagePath) route.isEntry = true
  if (playerPages.includes(path)) route.isNative = true
  return route
}

/** All pages with their complete paths, in the same order as in `pagesConfig`. */
export const routeTable: RouteEntry[] = [
  ...pagesConfig.pages,
  ...pagesConfig.subPackages.flatMap(({ root, pages }) =>
    pages.map((page) => ({ ...page, path: `${root}/${page.path}` })),
  ),
].map(routeEntry)
