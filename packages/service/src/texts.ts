/*
 * Holds what a person reads on the service's own pages when they come by a link: the invitation,
 * the sign-in to a known account, the question which link they have, and the refusals. The English
 * texts set the keys, and serviceTexts puts them beside the translations under a language tag. It
 * is plain data without state or order, and the places in braces are left for whoever shows a text
 * to fill in by name. A new text begins in English and then goes into each of the other languages.
 */
import type { TranslationOf } from "@orvane/protocol/i18n/message-types";

/**
 * The type of the translations is taken from this object, and "as const" keeps each text there as
 * a literal and not merely as a string. The same place can mean different things: {name} in
 * invite_title is what somebody is invited to, while in known it is the person whose account it
 * is. In known_beside, {own} is who the person is already and {email} is who they would become.
 * Tests look for parts of these words on the pages, such as "Which link did you get?" and "belongs
 * to no invitation", so a new wording has to be carried over there.
 */
const english = {
  invite_title: "You're invited to {name}",
  entry_title: "Your way into Orvane",
  open_first: "Open Orvane to go on. This page has no more to do then.",
  paste: "If nothing opens, copy this link and paste it where Orvane asks for an invite code.",
  link: "Link",
  email_shared: "Those you work with see it beside your name.",
  has_account:
    "This address has an account here already. If you are signed in to it, paste the link of your invitation where Orvane asks for an invite code. If you signed out, it may still wait where you sign in to Orvane. Otherwise you need a sign-in link: make one under Settings → Security where you are signed in, or ask whoever runs this service.",
  known_title: "Sign in as {email}?",
  known:
    "This is no invitation: it signs you in to the account of {name}. Go on only if that is you. Whoever else has this account reads what you write in it.",
  known_beside: "On this computer, you are {own} here. Do you want to be {email}, too?",
  code_title: "Which link did you get?",
  code: "Paste your invitation, or your sign-in link. You make one under Settings → Security where you are signed in, or get it from whoever runs this service.",
  unknown: "This link belongs to no invitation here.",
  joined: "Have you joined already? This link still takes you there.",
} as const;

/**
 * The key is a language tag, and its type is any string: a tag outside these eight finds undefined
 * at run time, so whoever looks one up needs a language to fall back on. Chinese has two entries
 * with a region, and no plain "zh". The places in braces keep their names in each language but may
 * stand in another order: known_title begins with {email} in Japanese and ends with it in English.
 * The path through the settings is translated too, and should read as the application's own menus
 * do in that language.
 */
export const serviceTexts: Readonly<Record<string, TranslationOf<typeof english>>> = {
  en: english,
  "zh-CN": {
    invite_title: "你已受邀加入 {name}",
    entry_title: "进入 Orvane",
    open_first: "打开 Orvane 继续。之后就不再需要此页面了。",
    paste: "如果没有反应，请复制此链接，粘贴到 Orvane 中输入邀请码的地方。",
    link: "链接",
    email_shared: "与你共事的人会在你的名字旁看到它。",
    has_account:
      "此邮箱在这里已有账号。如果你已在 Orvane 中登录此账号，请把邀请链接粘贴到 Orvane 中输入邀请码的地方。如果你退出过登录，账号可能仍在 Orvane 的登录页面等着你。否则你需要登录链接：在已登录的电脑上通过“设置 → 安全”创建，或向运行此服务的人索取。",
    known_title: "以 {email} 的身份登录？",
    known:
      "这不是邀请：此链接会登录 {name} 的账号。只有这是你本人的账号时才继续。其他拥有此账号的人能看到你在其中写的内容。",
    known_beside: "你在这台电脑上已用 {own} 登录此服务。还要以 {email} 的身份登录吗？",
    code_title: "你收到的是哪个链接？",
    code: "请粘贴你的邀请或登录链接。登录链接可在已登录的电脑上通过“设置 → 安全”创建，或向运行此服务的人索取。",
    unknown: "这里没有与此链接对应的邀请。",
    joined: "已经加入了？此链接仍会带你前往。",
  },
  "zh-HK": {
    invite_title: "你已獲邀加入 {name}",
    entry_title: "進入 Orvane",
    open_first: "開啟 Orvane 繼續。之後便不再需要此頁面。",
    paste: "如果沒有反應，請複製此連結，貼到 Orvane 中輸入邀請碼的地方。",
    link: "連結",
    email_shared: "與你共事的人會在你的名字旁看到它。",
    has_account:
      "此電郵在這裡已有帳戶。如果你已在 Orvane 登入此帳戶，請把邀請連結貼到 Orvane 中輸入邀請碼的地方。如果你曾登出，帳戶可能仍在 Orvane 的登入頁面等着你。否則你需要登入連結：在已登入的電腦透過「設定 → 安全」建立，或向運行此服務的人索取。",
    known_title: "以 {email} 的身份登入？",
    known:
      "這不是邀請：此連結會登入 {name} 的帳戶。只有這是你本人的帳戶時才繼續。其他擁有此帳戶的人能看到你在其中寫的內容。",
    known_beside: "你在這部電腦已用 {own} 登入此服務。還要以 {email} 的身份登入嗎？",
    code_title: "你收到的是哪個連結？",
    code: "請貼上你的邀請或登入連結。登入連結可在已登入的電腦透過「設定 → 安全」建立，或向運行此服務的人索取。",
    unknown: "這裡沒有與此連結對應的邀請。",
    joined: "已經加入了？此連結仍會帶你前往。",
  },
  ja: {
    invite_title: "{name} に招待されています",
    entry_title: "Orvane への入り口",
    open_first: "Orvane を開いて続けてください。そのあと、このページは不要です。",
    paste:
      "何も開かない場合は、このリンクをコピーし、Orvane の招待コードの欄に貼り付けてください。",
    link: "リンク",
    email_shared: "一緒に働く人には、お名前の横に表示されます。",
    has_account:
      "このアドレスのアカウントはすでにあります。Orvane でこのアカウントにログイン中なら、招待のリンクを Orvane の招待コードの欄に貼り付けてください。ログアウトしただけなら、Orvane のログイン画面に残っているかもしれません。なければログイン用リンクが必要です。ログイン中のコンピューターの「設定 → セキュリティ」で作成するか、このサービスの管理者にもらってください。",
    known_title: "{email} としてログインしますか？",
    known:
      "これは招待ではなく、{name}さんのアカウントにログインするリンクです。ご本人の場合だけ続けてください。このアカウントを使うほかの人は、あなたがそこに書いた内容を読めます。",
    known_beside:
      "このコンピューターでは、すでに {own} としてここを利用しています。{email} としてもログインしますか？",
    code_title: "どのリンクを受け取りましたか？",
    code: "招待、またはログイン用リンクを貼り付けてください。ログイン用リンクは、ログイン中のコンピューターの「設定 → セキュリティ」で作成するか、このサービスの管理者にもらえます。",
    unknown: "このリンクに対応する招待はここにはありません。",
    joined: "すでに参加していますか？このリンクからは今も開けます。",
  },
  ko: {
    invite_title: "{name}에 초대받았습니다",
    entry_title: "Orvane으로 들어가기",
    open_first: "Orvane을 열어 계속하세요. 그다음에는 이 페이지가 필요 없습니다.",
    paste: "아무것도 열리지 않으면 이 링크를 복사해 Orvane의 초대 코드 칸에 붙여 넣으세요.",
    link: "링크",
    email_shared: "함께 일하는 사람들에게 이름 옆에 표시됩니다.",
    has_account:
      "이 주소의 계정이 이미 있습니다. Orvane에서 이 계정으로 로그인되어 있다면 초대 링크를 Orvane의 초대 코드 칸에 붙여 넣으세요. 로그아웃했다면 Orvane 로그인 화면에 계정이 남아 있을 수 있습니다. 없으면 로그인 링크가 필요합니다. 로그인된 컴퓨터의 설정 → 보안에서 만들거나 이 서비스를 운영하는 사람에게 요청하세요.",
    known_title: "{email} 계정으로 로그인할까요?",
    known:
      "이 링크는 초대가 아니라 {name}님의 계정에 로그인하는 링크입니다. 본인일 때만 계속하세요. 이 계정을 쓰는 다른 사람은 여기에 쓴 내용을 읽을 수 있습니다.",
    known_beside:
      "이 컴퓨터에서는 이미 {own} 계정으로 이곳을 쓰고 있습니다. {email} 계정으로도 로그인할까요?",
    code_title: "어떤 링크를 받으셨나요?",
    code: "초대 또는 로그인 링크를 붙여 넣으세요. 로그인 링크는 로그인된 컴퓨터의 설정 → 보안에서 만들거나 이 서비스를 운영하는 사람에게 받을 수 있습니다.",
    unknown: "이 링크에 해당하는 초대가 여기에 없습니다.",
    joined: "이미 참여하셨나요? 이 링크로 계속 열 수 있습니다.",
  },
  th: {
    invite_title: "คุณได้รับเชิญให้เข้าร่วม {name}",
    entry_title: "ทางเข้าสู่ Orvane",
    open_first: "เปิด Orvane เพื่อดำเนินการต่อ หลังจากนั้นไม่ต้องใช้หน้านี้แล้ว",
    paste: "หากไม่มีอะไรเปิดขึ้น ให้คัดลอกลิงก์นี้ไปวางในช่องรหัสเชิญของ Orvane",
    link: "ลิงก์",
    email_shared: "คนที่ทำงานกับคุณจะเห็นข้างชื่อของคุณ",
    has_account:
      "อีเมลนี้มีบัญชีที่นี่แล้ว หากคุณลงชื่อเข้าใช้บัญชีนี้ใน Orvane อยู่ ให้วางลิงก์คำเชิญในช่องรหัสเชิญของ Orvane หากคุณออกจากระบบไป บัญชีอาจยังรออยู่ที่หน้าลงชื่อเข้าใช้ของ Orvane หากไม่มี คุณต้องใช้ลิงก์ลงชื่อเข้าใช้ ซึ่งสร้างได้ที่ การตั้งค่า → ความปลอดภัย บนเครื่องที่ลงชื่อเข้าใช้อยู่ หรือขอจากผู้ดูแลบริการนี้",
    known_title: "ลงชื่อเข้าใช้เป็น {email} ใช่ไหม",
    known:
      "ลิงก์นี้ไม่ใช่คำเชิญ แต่จะลงชื่อเข้าใช้บัญชีของ {name} ดำเนินการต่อเฉพาะเมื่อเป็นบัญชีของคุณ คนอื่นที่มีบัญชีนี้จะอ่านสิ่งที่คุณเขียนในนั้นได้",
    known_beside: "ในคอมพิวเตอร์เครื่องนี้ คุณใช้ที่นี่เป็น {own} อยู่แล้ว ต้องการลงชื่อเข้าใช้เป็น {email} ด้วยไหม",
    code_title: "คุณได้รับลิงก์ใด",
    code: "วางคำเชิญหรือลิงก์ลงชื่อเข้าใช้ของคุณ สร้างลิงก์ได้ที่ การตั้งค่า → ความปลอดภัย บนเครื่องที่ลงชื่อเข้าใช้อยู่ หรือขอจากผู้ดูแลบริการนี้",
    unknown: "ที่นี่ไม่มีคำเชิญที่ตรงกับลิงก์นี้",
    joined: "เข้าร่วมแล้วใช่ไหม ลิงก์นี้ยังพาคุณไปที่นั่นได้",
  },
  es: {
    invite_title: "Te han invitado a {name}",
    entry_title: "Tu entrada a Orvane",
    open_first: "Abre Orvane para continuar. Después ya no necesitas esta página.",
    paste:
      "Si no se abre nada, copia este enlace y pégalo donde Orvane pide un código de invitación.",
    link: "Enlace",
    email_shared: "Quienes trabajan contigo la ven junto a tu nombre.",
    has_account:
      "Esta dirección ya tiene una cuenta aquí. Si tienes la sesión abierta en Orvane, pega el enlace de tu invitación donde pide un código de invitación. Si cerraste la sesión, quizá te espere todavía en la página de inicio de sesión de Orvane. Si no, necesitas un enlace de acceso: créalo en Configuración → Seguridad donde tengas la sesión abierta o pídelo a quien administra este servicio.",
    known_title: "¿Iniciar sesión como {email}?",
    known:
      "Esto no es una invitación: inicia sesión en la cuenta de {name}. Continúa solo si es la tuya. Quien más tenga esta cuenta leerá lo que escribas en ella.",
    known_beside: "En este equipo, aquí ya eres {own}. ¿Quieres ser también {email}?",
    code_title: "¿Qué enlace recibiste?",
    code: "Pega tu invitación o tu enlace de acceso. Se crea en Configuración → Seguridad donde tengas la sesión abierta, o te lo da quien administra este servicio.",
    unknown: "Este enlace no corresponde a ninguna invitación de aquí.",
    joined: "¿Ya te habías unido? Este enlace todavía te lleva allí.",
  },
  pt: {
    invite_title: "Você recebeu um convite para {name}",
    entry_title: "Sua entrada no Orvane",
    open_first: "Abra o Orvane para continuar. Depois disso, esta página não é mais necessária.",
    paste: "Se nada abrir, copie este link e cole onde o Orvane pede um código de convite.",
    link: "Link",
    email_shared: "Quem trabalha com você o vê ao lado do seu nome.",
    has_account:
      "Este endereço já tem uma conta aqui. Se você já entrou com ela no Orvane, cole o link do convite onde ele pede um código de convite. Se você saiu, talvez ela ainda espere na página de entrada do Orvane. Se não, você precisa de um link de acesso: crie um em Configurações → Segurança onde você já entrou ou peça a quem administra este serviço.",
    known_title: "Entrar como {email}?",
    known:
      "Isto não é um convite: o link entra na conta de {name}. Continue apenas se ela for sua. Quem mais tiver esta conta lê o que você escrever nela.",
    known_beside: "Neste computador, você já é {own} aqui. Quer ser também {email}?",
    code_title: "Qual link você recebeu?",
    code: "Cole seu convite ou seu link de acesso. Você o cria em Configurações → Segurança onde já entrou ou o recebe de quem administra este serviço.",
    unknown: "Este link não corresponde a nenhum convite daqui.",
    joined: "Já participa? Este link ainda leva você até lá.",
  },
};
