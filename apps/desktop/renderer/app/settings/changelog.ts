// What changed in each version, newest first. A release adds its entry at the top.

import type { ReleaseNotes } from "@orvane/protocol/records/updates";

/**
 * Describes the built-in entries as well as the one that the about page builds from the update
 * state for a version missing here. That one has a version and notes but no date, so whatever is
 * made mandatory here must also be available there.
 */
export interface ReleaseNote {
  /**
   * Compared as a plain string with the available and the current version, so the spelling must
   * match exactly: "1.1.0" gets its tag, "v1.1.0" would not. It is also the React key of the entry
   * and must therefore be unique in the list. If the available version is already listed, the
   * notes given here are shown and those of the update state are ignored.
   */
  readonly version: string;
  /**
   * Printed exactly as written, without formatting for the reader's locale, so entries should keep
   * to the same year-month-day form. Without it the page shows the version alone.
   */
  readonly date?: string;
  /**
   * Lines grouped by locale code; the about page has releaseNotesFor pick the lines for the
   * reader's locale. Each line becomes a list item with its own text as the key, so two identical
   * lines within one locale would clash.
   */
  readonly notes: ReleaseNotes;
}

/**
 * The page lists the entries in this order and doesn't sort them by version or date, so an entry
 * put in the wrong place is shown in the wrong place. A newer version from the update state goes
 * in front of them all, which also relies on the newest being first. Both entries carry the same
 * eight locales, and within an entry each locale has the same number of lines in the same order:
 * four for 1.1.0, three for 1.0.0. Keep to that when adding or dropping a line, since nothing in
 * the types compares the lists.
 */
export const changelog: readonly ReleaseNote[] = [
  {
    version: "1.1.0",
    date: "2027-01-01",
    notes: {
      en: [
        "Lend your teammates a model in a minute: on a page in your browser, with its key.",
        "Teammates say what did not happen, and wait a week for your yes.",
        "Word documents keep the pages that their authors know; sheets show totals and charts that were missing.",
        "At home on today's GNOME and KDE: the keys of Quick Ask, notices, and an icon of its own.",
      ],
      "zh-CN": [
        "一分钟为队友提供模型：在浏览器页面中填入密钥即可。",
        "队友会说明哪些事没有做成，并为你的同意等待一周。",
        "Word 文档保持作者熟悉的分页；表格显示以往缺失的合计和图表。",
        "适配如今的 GNOME 和 KDE：Quick Ask 的按键、通知和自己的图标。",
      ],
      "zh-HK": [
        "一分鐘為隊友提供模型：在瀏覽器頁面中填入金鑰即可。",
        "隊友會說明哪些事沒有做成，並為你的同意等待一星期。",
        "Word 文件保持作者熟悉的分頁；試算表顯示以往缺少的合計和圖表。",
        "配合現今的 GNOME 和 KDE：Quick Ask 的按鍵、通知和自己的圖示。",
      ],
      ja: [
        "ブラウザのページでキーを入れるだけで、1 分でチームメイトにモデルを貸せます。",
        "チームメイトは実行されなかったことも伝え、あなたの承認を 1 週間待ちます。",
        "Word 文書は作成者が知るとおりのページ割りになり、表では欠けていた合計やグラフも表示されます。",
        "現在の GNOME と KDE に対応しました。Quick Ask のキー、通知、専用のアイコンが使えます。",
      ],
      ko: [
        "브라우저 페이지에서 키만 입력하면 1분 만에 팀원에게 모델을 빌려줄 수 있습니다.",
        "팀원은 실행되지 않은 일도 알려 주고, 승인을 일주일 동안 기다립니다.",
        "Word 문서는 작성자가 아는 페이지 그대로 보이고, 시트에는 빠져 있던 합계와 차트가 표시됩니다.",
        "최신 GNOME과 KDE에서 Quick Ask 단축키, 알림, 고유 아이콘이 제대로 작동합니다.",
      ],
      th: [
        "ให้เพื่อนร่วมทีมยืมโมเดลได้ในหนึ่งนาที เพียงใส่คีย์บนหน้าเว็บในเบราว์เซอร์",
        "เพื่อนร่วมทีมบอกสิ่งที่ไม่ได้เกิดขึ้นด้วย และรอการอนุมัติของคุณหนึ่งสัปดาห์",
        "เอกสาร Word แบ่งหน้าตามที่ผู้เขียนรู้จัก และตารางแสดงผลรวมกับแผนภูมิที่เคยหายไป",
        "เข้ากับ GNOME และ KDE ปัจจุบัน ทั้งปุ่มของ Quick Ask การแจ้งเตือน และไอคอนของตัวเอง",
      ],
      es: [
        "Presta un modelo a tus compañeros en un minuto: en una página de tu navegador, con su clave.",
        "Los compañeros dicen lo que no llegó a hacerse y esperan tu sí durante una semana.",
        "Los documentos de Word conservan las páginas que conocen sus autores; las hojas muestran totales y gráficos que faltaban.",
        "Como en casa en los GNOME y KDE de hoy: las teclas de Quick Ask, los avisos y un icono propio.",
      ],
      pt: [
        "Empreste um modelo aos seus parceiros em um minuto: em uma página do navegador, com a chave dele.",
        "Os parceiros dizem o que não aconteceu e esperam o seu sim por uma semana.",
        "Documentos do Word mantêm as páginas que seus autores conhecem; planilhas mostram totais e gráficos que faltavam.",
        "Em casa no GNOME e no KDE de hoje: as teclas do Quick Ask, os avisos e um ícone próprio.",
      ],
    },
  },
  {
    version: "1.0.0",
    date: "2026-12-31",
    notes: {
      en: [
        "Talk with your AI teammates, alone or in groups, and watch their answers arrive.",
        "Open what they made beside the conversation: pages, tables, texts and pictures.",
        "Find any message, jump anywhere by keyboard, and ask from any application.",
      ],
      "zh-CN": [
        "与 AI 队友单聊或群聊，实时看到他们的回答。",
        "在对话旁边打开他们的成果：网页、表格、文本和图片。",
        "搜索任意消息，用键盘快速跳转，并可在任何应用中随时提问。",
      ],
      "zh-HK": [
        "與 AI 隊友單獨或在群組中對話，即時看到他們的回覆。",
        "在對話旁邊開啟他們的成果：網頁、表格、文字和圖片。",
        "搜尋任何訊息，用鍵盤快速跳轉，並可在任何應用程式中隨時提問。",
      ],
      ja: [
        "AI チームメイトと 1 対 1 でもグループでも会話でき、回答が届く様子をその場で見られます。",
        "作成されたページ、表、テキスト、画像を会話の横で開けます。",
        "メッセージの検索、キーボードでの移動、ほかのアプリからの質問ができます。",
      ],
      ko: [
        "AI 팀원과 일대일로 또는 그룹에서 대화하고 답변을 실시간으로 확인하세요.",
        "팀원이 만든 페이지, 표, 텍스트, 이미지를 대화 옆에서 열어 보세요.",
        "모든 메시지를 검색하고, 키보드로 어디든 이동하고, 어떤 앱에서든 질문하세요.",
      ],
      th: [
        "คุยกับเพื่อนร่วมทีม AI แบบตัวต่อตัวหรือเป็นกลุ่ม และเห็นคำตอบแบบเรียลไทม์",
        "เปิดผลงานของพวกเขาข้างการสนทนา ทั้งหน้าเว็บ ตาราง ข้อความ และรูปภาพ",
        "ค้นหาข้อความใดก็ได้ ไปยังทุกที่ด้วยแป้นพิมพ์ และถามได้จากทุกแอป",
      ],
      es: [
        "Habla con tus compañeros de IA, a solas o en grupo, y ve llegar sus respuestas.",
        "Abre junto a la conversación lo que han creado: páginas, tablas, textos e imágenes.",
        "Busca cualquier mensaje, ve a cualquier parte con el teclado y pregunta desde cualquier aplicación.",
      ],
      pt: [
        "Converse com seus parceiros de IA, a sós ou em grupo, e veja as respostas chegarem.",
        "Abra ao lado da conversa o que eles criaram: páginas, tabelas, textos e imagens.",
        "Encontre qualquer mensagem, vá a qualquer lugar pelo teclado e pergunte de qualquer aplicação.",
      ],
    },
  },
];
