// What changed in each version, newest first. A release adds its entry at the top.

import type { ReleaseNotes } from "@orvane/protocol/records/updates";

export interface ReleaseNote {
  readonly version: string;
  readonly date?: string;
  readonly notes: ReleaseNotes;
}

export const changelog: readonly ReleaseNote[] = [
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
