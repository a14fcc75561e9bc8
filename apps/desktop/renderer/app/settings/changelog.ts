// What changed in each version, newest first. A release adds its entry at the top.

import type { ReleaseNotes } from "@orvane/protocol/bridge";

export interface ReleaseNote {
  readonly version: string;
  readonly date?: string;
  readonly notes: ReleaseNotes;
}

export const changelog: readonly ReleaseNote[] = [
  {
    version: "0.1.0",
    date: "2026-12-22",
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
    },
  },
];
