// For whoever writes or adapts a school's service: what it can rely on, and may ask for. The journeys fail if the app
// leaves out any of it.

/**
 * These say which record is meant, whose it is, and which school's: only people who are in no school yet lack the last.
 * Any other field may be there, but empty.
 */
export const NEVER_EMPTY = 'id ids school_id unitid mem_id memid mem_code memcode mid uniquecode sender'

/** The fields that each POST always contains, by subject. Most contain more. */
export const REQUEST_FIELDS: Record<string, string> = {
  // Account
  'POST /Unit.Member/register': 'name mobile pwd verify verify_id',
  'POST /Unit.Member/sendSms': 'mobile',
  'POST /Unit.Member/smsResetpwd': 'mem_id mobile pwd repwd verify verify_id',
  'POST /Unit.Member/update': 'mem_id',
  'POST /Unit.Member/updateMobile': 'mem_id mobile verify verify_id',
  'POST /Unit.Member/updatePass': 'mem_id mobile pwd repwd verify verify_id',
  'POST /Unit.Member/bindWeixin': 'uniquecode code',
  'POST /Unit.Member/bindApple': 'uniquecode appleid',
  'POST /Unit.Member/delete': 'mem_ids',

  // Chats
  'POST /Chat/chatMessage': 'mine to',
  'POST /Chat/chatConfig': 'mid data',
  'POST /Chat/setChatRead': 'mid sid cid',
  'POST /Chat/setNoticeAllRead': 'mid sid',
  'POST /Chat/setChatTop': 'mid sid flag',
  'POST /Chat/setChatPublic': 'mid sid cid flag',
  'POST /Chat/setChatDel': 'mid sid type',
  'POST /Chat/chatGroupAdd': 'belong memcodes',
  'POST /Chat/chatGroupUpdate': 'id belong',
  'POST /Chat/chatGroupExit': 'group_id member_id',
  'POST /Chat/chatGroupDelete': 'id belong',

  // Messages
  'POST /Message/add': 'send receive msg_type remark',
  'POST /Message/update': 'id',
  'POST /Message/delete': 'id',

  // Classes and their members
  'POST /Unit.SchoolClass/add': `
    school_id mem_id mem_code stage year grade_id type class_name classname classmotto depart_id icon`,
  'POST /Unit.SchoolClass/delete': 'ids',
  'POST /Unit.SchoolClass/createQrcode': 'id',
  'POST /Unit.SchoolClass/setTemppwd': 'id',
  'POST /Unit.SchoolClass/studentOut': 'school_id memcode classcode datetime outs',
  'POST /Unit.ClassMember/joinClass': 'mem_id memcode index role classcode classcodes codes note',
  'POST /Unit.ClassMember/againJoin': 'id memcode',
  'POST /Unit.ClassMember/noJoin': 'ids memcode classid',
  'POST /Unit.ClassMember/verify': 'id memcode classcode status',
  'POST /Unit.ClassMember/setRole': `
    id memcode note first_name first_mobile first_relation second_name second_mobile second_relation`,
  'POST /Unit.ClassMember/modGuarder': `
    id memcode first_name first_mobile first_relation second_name second_mobile second_relation`,
  'POST /Unit.ClassMember/delete': 'ids memcode',
  'POST /Unit.ClassMember/clear': 'ids memid memcode act',
  'POST /Unit.ClassMember/batchAdd': 'class_id memid memcode datas',
  'POST /Unit.ClassMember/import': 'id schoolid act',
  'POST /Unit.ClassMember/reg': `
    classcode headcode name idcard yearmonth background name1 mobile1 relation1 name2 mobile2 relation2`,
  'POST /Electronic.Student/addPhoto': 'id background',
  'POST /Electronic.Countday/add': `
    unitid memcode type gradeids classids title info endtime timeunit remind top`,
  'POST /Electronic.Countday/update': `
    id school_id unitid memcode type gradeids classids title info endtime timeunit remind top`,
  'POST /Electronic.Countday/delete': 'ids memcode',
  'POST /Unit.Semester/add': 'school_id year semester starttime endtime',
  'POST /Unit.Enroll/setting': 'school_id enrollstart enrollend',

  // Enrolment
  'POST /Unit.Enroll/add': `
    school_id mem_id type kind name idcard mobile grade_id province city district address`,
  'POST /Unit.Enroll/update': `
    id school_id mem_id status type kind name idcard mobile grade_id province city district address`,
  'POST /Unit.Enroll/verify': 'id school_id audit_id audit_time status',
  'POST /Unit.Enroll/reAdd': 'ids',
  'POST /Unit.Enroll/delete': 'ids',

  // Leave
  'POST /Electronic.Leave/stuLeave': 'memcode unit_id class_id name leavetype start_time duration approver',
  'POST /Electronic.Leave/teachLeave': `
    memcode unit_id depart_id name leavetype start_time duration approver`,
  'POST /Electronic.Leave/publicLeave': `
    memcode unit_id depart_id name leavetype start_time duration approver`,
  'POST /Electronic.Leave/reLeave': `
    id memcode unit_id name status leaveclass leavetype start_time duration duration2 approver`,
  'POST /Electronic.Leave/updateLeave': 'id',
  'POST /Electronic.Leave/approve': 'id',
  'POST /Electronic.Leave/ccer': 'id',
  'POST /Electronic.Leave/adjustLeave': 'id mid start_time durationno',
  'POST /Electronic.Leave/revokeLeave': 'id mid',
  'POST /Electronic.Leave/endLeave': 'id mid',

  // Clock-in
  'POST /Electronic.Clockin/add': 'times',
  'POST /Electronic.Clockin/update': `
    id school_id uniquecode name mems times location weektime period holiday starttime endtime nodate
    photoable downlocation`,
  'POST /Electronic.Clockin/delete': 'ids',
  'POST /Electronic.Clockinfo/add': 'clockinid school_id uniquecode clockinfo longitude latitude address',
  'POST /Electronic.Clockinfo/outAdd': 'clockinid school_id uniquecode clockinfo longitude latitude address',
  'POST /Electronic.Clockinfo/update': 'id maker status reason makeimage',
  'POST /Electronic.Clockinfo/outCheck': 'id maker status reason makeimage',
  'POST /Electronic.Clockinfo/replaceAdd': `
    clockinid school_id uniquecode maker clockinfo clocktime status reason makeimage`,

  // Homework
  'POST /Course.Homework/add': `
    school_id sender year semester type title subjectid content method classids starttime endtime visible
    delay answerflag answertime answer answerlist annexlist`,
  'POST /Course.Homework/update': `
    id school_id sender status year semester type title subjectid content method classids starttime endtime
    visible delay answerflag answertime answer answerlist annexlist`,
  'POST /Course.Homework/delete': 'ids memcode',
  'POST /Course.Homework/setend': 'id memcode status',
  'POST /Course.Homework/remind': 'id title sendername subjectname classid stuid',
  'POST /Course.Homework/comment': 'id memcode comment',
  'POST /Course.HomeworkStudent/look': 'id homeworkid stuid classid gradeid school_id',
  'POST /Course.HomeworkStudent/submit': 'homeworkid stuid classid gradeid school_id content annexlist',
  'POST /Course.HomeworkStudent/update': 'id homeworkid stuid classid gradeid school_id',
  'POST /Course.HomeworkStudent/revise': 'id homeworkid stuid classid gradeid school_id content1 annexlist1',
  'POST /Course.HomeworkStudent/withdraw': 'id',
  'POST /Course.HomeworkStudent/check': 'id checker',
  'POST /Course.HomeworkStudent/repulse': 'id checker repulse',
  'POST /Course.HomeworkStudent/praise': 'id',
  'POST /Course.Review/add': 'school_id memid text',
  'POST /Course.Review/update': 'id text',
  'POST /Course.Review/quote': 'id',
  'POST /Course.Review/delete': 'ids',

  // Teaching office
  'POST /Electronic.Task/add': `
    school_id publisher memname tasktype title receiver insist starttime endtime downattach multiArr
    publishable`,
  'POST /Electronic.Task/update': `
    id school_id publisher memname tasktype title receiver insist starttime endtime downattach multiArr
    publishable`,
  'POST /Electronic.Task/distribute': `
    id school_id publisher memname tasktype title receiver insist starttime endtime downattach multiArr
    publishable`,
  'POST /Electronic.Task/confirmTask': 'id school_id memcode memname',
  'POST /Electronic.Task/uploadTask': 'id school_id memcode memname note upattach rate backinfo flag',
  'POST /Electronic.Task/backTask': 'id school_id memcode memname note upattach rate backinfo',
  'POST /Electronic.Task/finishTask': 'id school_id memcode memname',
  'POST /Electronic.Task/stopTask': 'id school_id memcode memname',
  'POST /Electronic.Task/share': 'id school_id memcode memname share',
  'POST /Electronic.Task/downloadTask': 'id school_id memcode memname note upattach rate backinfo',
  'POST /Electronic.Task/clear': 'ids school_id memcode memname',
  'POST /Electronic.Task/addMan': 'school_id createcode uniquecode name',
  'POST /Electronic.Task/updateMan': 'id uniquecode name',
  'POST /Electronic.Task/delMan': 'id school_id memcode',
  'POST /Electronic.Job/add': `
    school_id mem_id year month week weekday title summary content daycontent sub datestart dateend`,
  'POST /Electronic.Job/dayJob': `
    school_id mem_id job_id year month weeks week title summary contents content`,
  'POST /Electronic.ClassNotice/add': `
    unitid memcode type level title gradeids classids content starttime endtime`,
  'POST /Electronic.ClassNotice/update': `
    id school_id memcode status type level title gradeids classids content starttime endtime`,
  'POST /Electronic.ClassNotice/publish': 'id status',
  'POST /Electronic.ClassNotice/delete': 'ids',
  'POST /Course.Today/add': `
    mid school_id type grade_id subject_id title date end_time question answer analysis`,
  'POST /Course.Today/update': 'id type grade_id subject_id title date end_time question answer analysis',
  'POST /Course.Today/delete': 'ids',
  'POST /Course.Plan/add': 'year semester grade_id subject_id version_id',
  'POST /Course.Plan/updateExt': 'id status',
  'POST /Course.Plan/delete': 'ids',
  'POST /Course.PlanRes/add': `
    school_id mem_id year semester type res_group reskey plan_id grade_id subject_id describtion classids
    doc image audio video file web starttime endtime`,
  'POST /Course.PlanRes/update': `
    id school_id mem_id year semester type res_group reskey plan_id grade_id subject_id describtion classids
    doc image audio video file web starttime endtime`,
  'POST /Course.PlanRes/look': 'id',
  'POST /Course.PlanRes/delete': 'ids',

  // Classroom
  'POST /Course.Parentes/addGood': 'school_id memcode classcode classid gradeid date',
  'POST /Course.Parentes/addSuggest': 'suggester classcode date suggest',

  // News
  'POST /Electronic.Notice/add': 'school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Notice/update': 'id school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Notice/delete': 'ids',
  'POST /Electronic.Check/add': 'school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Check/update': 'id school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Check/delete': 'ids',
  'POST /Electronic.Safety/add': 'school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Safety/update': 'id school_id mem_id mem_code type_id title content time upfrom',
  'POST /Electronic.Safety/delete': 'ids',
  'POST /Electronic.Circle/add': 'school_id mem_id mem_code mid type_id title content time upfrom',
  'POST /Electronic.Circle/update': 'id school_id mem_id mem_code mid type_id title content time upfrom',
  'POST /Electronic.Circle/delete': 'ids mid',
  'POST /Electronic.BureauNotice/add': 'school_id mem_id depart scope title content attach time',
  'POST /Electronic.BureauNotice/update': 'id school_id mem_id depart scope title content attach time',
  'POST /Electronic.BureauNotice/delete': 'ids',

  // Evaluation
  'POST /Electronic.Evaluate/add': 'school_id mem_id pid name scores',
  'POST /Electronic.Evaluate/update': 'id school_id mem_id pid name scores',
  'POST /Electronic.Evaluate/delete': 'ids',
  'POST /Electronic.EvaluateResource/add': 'school_id mem_id evaluate',
  'POST /Electronic.EvaluateResource/update': 'id school_id mem_id year semester title',
  'POST /Electronic.EvaluateResource/delete': 'ids',
  'POST /Electronic.EvaluateRule/add': 'school_id mem_id evaluate title content',
  'POST /Electronic.EvaluateRule/update': 'id school_id mem_id evaluate title content',
  'POST /Electronic.EvaluateRule/delete': 'ids',

  // Timetables and resources
  'POST /Course.Timetable/add': 'school_id memid type gradeid title starttime total nums timelist',
  'POST /Course.Timetable/update': `
    id school_id memid status type gradeid title starttime total nums timelist`,
  'POST /Course.Timetable/copy': 'id school_id memid type gradeid title starttime total nums timelist',
  'POST /Course.Timetable/updateExt': 'id',
  'POST /Course.Timetable/delete': 'ids school_id memid',
  'POST /Course.TimetableItem/add': 'pid items',
  'POST /Course.Plan/addPlay': 'id memcode',
  'POST /Course.Plan/addPraise': 'id memcode',
  'POST /Course.Plan/addLevel': 'id memcode level',
  'POST /Course.Plan/addCollect': 'id memcode name',
  'POST /Course.Title/addPlay': 'title_id memcode',
  'POST /Course.Title/addPraise': 'title_id memcode',
  'POST /Course.Title/addLevel': 'title_id memcode level',

  // Micro-lessons
  'POST /Course.Lesson/add': 'school_id memcode subject_id description label groupname video poster',
  'POST /Course.Lesson/update': 'id school_id subject_id description label groupname video poster',
  'POST /Course.Lesson/updateExt': 'id topstatus',
  'POST /Course.Lesson/appeal': 'id status appeal',
  'POST /Course.Lesson/delete': 'ids',
  'POST /Course.LessonLook/add': 'lesson_id memcode looktime total',
  'POST /Course.LessonLook/update': 'id lesson_id memcode looktime total',
  'POST /Course.LessonLook/delete': 'ids',
  'POST /Course.LessonCollect/add': 'lesson_id memcode',
  'POST /Course.LessonCollect/delete': 'ids',
  'POST /Course.LessonSearch/delete': 'ids memcode',
  'POST /Course.Lecturer/update': 'id',
  'POST /Course.Lecturer/appeal': 'id status appeal',
  'POST /Course.Lecturer/focus': 'id memcode',
  'POST /Course.Lecturer/cancelFocus': 'id memcode',

  // Fees
  'POST /Electronic.Collection/add': `
    school_id memcode type collection_name content attach classids gradeids mems pay_amount goods goodmin
    total endtime joinable remarkable`,
  'POST /Electronic.Collection/update': `
    collection_id school_id memcode status type collection_name content attach classids gradeids mems
    pay_amount goods goodmin total endtime joinable remarkable`,
  'POST /Electronic.Collection/stoppay': 'collection_id status',
  'POST /Electronic.Collection/endpay': 'collection_id',
  'POST /Electronic.Collection/delete': 'collection_ids',
  'POST /Electronic.Pay/pay': 'id memcode paycode pay_amount remark',
  'POST /Electronic.Pay/nojoin': 'id paycode remark',
  'POST /Electronic.Pay/refund': 'id refundcode refund_remark',
  'POST /Electronic.Pay/otherPay': 'id memcode remark img',
  'POST /Electronic.Pay/otherDel': 'id memcode',
  'POST /Electronic.Pay/delete': 'ids',

  // Attendance and payslips
  'POST /Electronic.Attendance/update': 'id status',
  'POST /Electronic.Salary/update': 'id status',

  // Visitors
  'POST /Electronic.Visit/add': 'visittype visittext name tel number start_time',
  'POST /Electronic.Visit/agree': 'id status',
  'POST /Electronic.Visit/gate': 'id status',
  'POST /Electronic.Visit/delete': 'ids',

  // Mailbox
  'POST /Electronic.Suggest/add': 'school_id memcode type anonymous title content',
  'POST /Electronic.Suggest/receipt': 'id receipter receipt',
  'POST /Electronic.Suggest/addDegree': 'id satisfaction',
  'POST /Electronic.Suggest/delete': 'ids',

  // Repairs
  'POST /Logistic.Repair/add': 'school_id mem_id mobile status type location content',
  'POST /Logistic.Repair/update': `
    id school_id mem_id mobile status type location content repaierid info evaluate`,
  'POST /Logistic.Repair/updateRepair': `
    id school_id mem_id mobile status type location content repaierid info evaluate`,
  'POST /Logistic.Repair/delete': 'ids',

  // Problem reports and complaints
  'POST /Soft.Bug/add': 'sender note systeminfo',
  'POST /Soft.Bug/update': 'id sender note os softname softtype os_version soft_version systeminfo',
  'POST /Soft.Bug/delete': 'ids',
  'POST /Soft.Kefu/add': 'uniquecode unit_id flag type name tel content',
  'POST /Soft.Kefu/delete': 'ids',
}
