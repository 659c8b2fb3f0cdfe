const [province = '', city = '', district = ''] = (
  import.meta.env.VITE_DEFAULT_PLACE || '安徽省,马鞍山市,花山区'
).split(',')

/** The region preselected in the enrolment form. It isn't in `$base`, since only that form needs it. */
export const defaultPlace = { province, city, district }
