// The texts of the steps in which the user connects Google Workspace. Words in 「 」 are those on Google's pages, which are the same
// in both languages.

/** The names of fields on Google's page, which is in English for both languages. */
const LINK_FIELDS = {
  home: 'Application home page',
  privacy: 'Application privacy policy link',
  terms: 'Application terms of service link',
  domain: 'Authorized domains',
}

/**
 * The marks 「 」 steer the display: `WithKeys` in `step.tsx` splits an instruction's title and text
 * at each closed pair, so "Click 「Create」" shows "Create" as a button's label. An unclosed mark
 * would appear as it is. A step's own title and `hint` are printed without this. Instructions use
 * their title as React key, so titles within one step must differ. Each `textWithoutEmail` stands
 * beside a `text` that refers to an address to copy and asks for the user's own instead. Both
 * languages share the names in `LINK_FIELDS`, so a change there reaches both.
 */
export const STEP_TEXTS = {
  en: {
    project: {
      title: 'Create a Cloud project',
      hint: 'Google needs the connection in a project of your own. Free, no billing. A first visit asks you to accept the terms and pick a country — just click through.',
      name: {
        title: 'Project name',
        text: 'Type the name below; leave Location as it is',
        field: 'Project name',
      },
      create: {
        title: 'Click 「Create」',
        text: 'Takes ~15 s. When the notification appears, click 「SELECT PROJECT」 in it so the Console switches to this project',
      },
      open: 'Open the project page',
    },
    consent: {
      title: 'Consent screen, then Publish',
      hint: "Click Get started first; then Google's page has four sections — fill them in this order, Next after each.",
      begin: {
        title: 'Click 「Get started」',
        text: 'A new project opens on an empty page that says 「Google auth platform not configured yet」 — click the blue 「Get started」 first; the form below appears only then. Skip this if the form is already there',
      },
      app: {
        title: 'App Information',
        text: 'Fill the two fields below, click 「Next」',
        textWithoutEmail:
          'Fill the field below, choose your own address as 「User support email」, click 「Next」',
        field: 'App name',
        emailField: 'User support email',
      },
      audience: { title: 'Audience', text: 'Choose 「External」, click 「Next」' },
      contact: {
        title: 'Contact Information',
        text: 'Email addresses: the address below, click 「Next」',
        textWithoutEmail: 'Email addresses: your own address, click 「Next」',
        field: 'Developer contact information · Email addresses',
      },
      agree: {
        title: 'Finish',
        text: 'Tick 「I agree to the Google API services user data policy」, click 「Continue」, then 「Create」 at the bottom',
      },
      links: {
        title: 'Branding page: three links',
        text: 'Google only lets an app publish once 「App domain」 is filled in. Open the Branding page with the button below, scroll to App domain and fill the three links; under Authorized domains click 「Add domain」 and add the domain; then 「Save」 at the bottom',
        ...LINK_FIELDS,
      },
      publish: {
        title: 'Publish',
        text: 'Open the Audience page with the button below, click 「Publish app」, then 「Confirm」. Without it Google signs you out every 7 days. A greyed-out button means the step above is not saved yet',
      },
      open: {
        consent: 'Open the consent screen',
        branding: 'Open the Branding page',
        publish: 'Open the Audience page',
      },
    },
    client: {
      title: 'Create the desktop client, download its JSON',
      hint: 'Four clicks on this page.',
      begin: {
        title: 'Click 「+ Create client」',
        text: 'The page opens on the Clients list — click + Create client at the top to get the form',
      },
      type: { title: 'Application type', text: 'Choose 「Desktop app」' },
      name: { title: 'Name', text: 'Type the name below, click 「Create」', field: 'Name' },
      download: {
        title: 'In the dialog click 「Download JSON」',
        text: 'The moment it lands in Downloads I take it from there — nothing else to click',
      },
      open: 'Open the client page',
      pick: 'Choose the JSON…',
      watching: 'Watching Downloads…',
    },
    signIn: {
      title: 'Sign in with Google',
      hint: `The browser will say "Google hasn't verified this app" — it is your own app: Advanced → Continue. The permissions page has one box per item: tick them all before Continue, or that service won't work later.`,
      simpleHint:
        'Google may say Ombrel is unverified while our review runs: Advanced → Go to Ombrel, tick every permission, then Continue.',
      begin: 'Sign in with Google',
      openAgain: 'Open the sign-in page again',
      cancel: 'Cancel this sign-in',
      waiting:
        "Waiting for you in the browser… If you have cancelled on Google's page, cancel here, too: Google doesn't tell Ombrel.",
      expired: 'Google no longer accepts your sign-in.',
      testers: 'Open the Audience page (test users)',
    },
    check: {
      title: 'Check and turn on the APIs',
      hint: "One read per service. An API that is still off gets an Enable button — open it, click Enable on Google's page, wait about a minute, then check again.",
      simpleHint: "One read per service. The APIs are on Ombrel's side — nothing for you to switch on.",
      check: 'Check',
      checking: 'Checking…',
      enable: 'Enable',
      signInAgain: 'Sign in again',
      offAtOmbrel: "Not switched on at Ombrel's end — tell us",
    },
    openAgain: 'Open it again',
    done: 'Done',
    redo: 'Redo',
  },
  zh: {
    project: {
      title: '创建一个 Cloud 项目',
      hint: 'Google 要求连接放在你自己名下的项目里。免费，不用绑卡。第一次进控制台会先让你同意条款、选国家，点过即可。',
      name: { title: 'Project name', text: '填下面的名字，Location 保持默认', field: '项目名称' },
      create: {
        title: '点「Create」',
        text: '创建要等十几秒。完成后右上角有通知，点里面的「SELECT PROJECT」，让控制台切到这个项目',
      },
      open: '打开项目创建页',
    },
    consent: {
      title: '同意屏幕并发布',
      hint: '先点 Get started，之后 Google 这一页分四段，照下面的顺序填，每段点 Next。',
      begin: {
        title: '点「Get started」',
        text: '新项目打开的是一张空页，写着「Google auth platform not configured yet」——先点蓝色的「Get started」，下面的表单才会出现。已经有表单的话跳过这一步',
      },
      app: {
        title: 'App Information',
        text: '填下面两项，点「Next」',
        textWithoutEmail: '填下面这一项，「User support email」选你自己的邮箱，点「Next」',
        field: '应用名称',
        emailField: '用户支持电子邮件',
      },
      audience: { title: 'Audience', text: '选「External」，点「Next」' },
      contact: {
        title: 'Contact Information',
        text: 'Email addresses 填下面的邮箱，点「Next」',
        textWithoutEmail: 'Email addresses 填你自己的邮箱，点「Next」',
        field: '开发者联系信息 · 电子邮件地址',
      },
      agree: {
        title: 'Finish',
        text: '勾选「I agree to the Google API services user data policy」，点「Continue」，再点最下面的「Create」',
      },
      links: {
        title: 'Branding 页补三个链接',
        text: 'Google 只让填过「App domain」的应用发布。用下面的按钮打开 Branding 页，往下翻到 App domain，把三个链接填上；再在 Authorized domains 点「Add domain」填域名；最后点最下面的「Save」',
        ...LINK_FIELDS,
      },
      publish: {
        title: '发布',
        text: '用下面的按钮打开 Audience 页，点「Publish app」，再点「Confirm」。不发布的话 Google 每 7 天会把你登出。按钮是灰的就说明上一步还没存',
      },
      open: { consent: '打开同意屏幕', branding: '打开 Branding 页', publish: '打开发布页' },
    },
    client: {
      title: '创建桌面客户端并下载 JSON',
      hint: '这一页四下就完。',
      begin: {
        title: '点「+ Create client」',
        text: '打开的是 Clients 列表页，先点顶部的 + Create client 进入创建表单',
      },
      type: { title: 'Application type', text: '选「Desktop app」' },
      name: { title: 'Name', text: '填下面的名字，点「Create」', field: '名称' },
      download: { title: '弹窗里点「Download JSON」', text: '文件一进下载文件夹我就会收好，不用再点别的' },
      open: '打开客户端创建页',
      pick: '选择 JSON 文件…',
      watching: '正在留意下载文件夹…',
    },
    signIn: {
      title: '用 Google 登录',
      hint: '浏览器会说“Google 未验证此应用”——这是你自己的应用，点 Advanced → Continue。权限页是逐项勾选的，把全部勾上再 Continue，少勾的服务之后会连不上。',
      simpleHint:
        '浏览器里 Google 可能提示 Ombrel 未验证（我们的审核还在进行）：点 Advanced → Go to Ombrel，权限逐项勾上再 Continue。',
      begin: '用 Google 登录',
      openAgain: '重新打开授权页',
      cancel: '取消这次登录',
      waiting: '等你在浏览器里授权… 如果你在 Google 的页面上取消了，请在这里也取消：Google 不会通知 Ombrel。',
      expired: 'Google 不再接受这次登录。',
      testers: '打开 Audience 页加测试用户',
    },
    check: {
      title: '检查并开启 API',
      hint: '每个服务读一下。还没开的 API 会出现「开启」按钮——点开启，在 Google 页面点 Enable，等大约一分钟再回来检查。',
      simpleHint: '每个服务读一下。这里的接口是 Ombrel 这边开通的，不用你操作。',
      check: '检查',
      checking: '检查中…',
      enable: '开启',
      signInAgain: '再登录一次',
      offAtOmbrel: 'Ombrel 这边还没开通，告诉我们一声',
    },
    openAgain: '再打开一次',
    done: '我做完了',
    redo: '重做',
  },
}
