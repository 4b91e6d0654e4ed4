// The names of the applications in which meetings are held, by the identifiers that macOS uses for them.

const APP_NAMES: Record<string, string> = {
  'us.zoom.xos': 'Zoom',
  'com.microsoft.teams2': 'Teams',
  'com.microsoft.teams': 'Teams',
  'com.google.Chrome': 'Chrome',
  'com.microsoft.edgemac': 'Edge',
  'company.thebrowser.Browser': 'Arc',
  'com.brave.Browser': 'Brave',
  'com.apple.Safari': 'Safari',
  'com.larksuite.larkApp': 'Lark',
  'com.bytedance.macos.feishu': 'Feishu',
  'com.cisco.webexmeetingsapp': 'Webex',
  'com.tencent.meeting': '腾讯会议',
  'com.tinyspeck.slackmacgap': 'Slack',
}

export function appDisplayName(id: string): string {
  return Object.hasOwn(APP_NAMES, id) ? APP_NAMES[id]! : id.slice(id.lastIndexOf('.') + 1)
}
