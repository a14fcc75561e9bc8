/*
 * Supplies the Traditional Chinese texts, under the same English-derived keys, for agent limits,
 * computer access and account approvals. The data is independent of the Simplified object: neither
 * falls back to the other here, so a change of meaning has to be made in both. Values for the
 * braced names are put in when a text is shown.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * Converting the characters of the Simplified texts would not give these, because the vocabulary
 * differs too: a group is 群組 and not 群聊, an account 帳戶 and not 账号, settings 設定 and not 设置, and a
 * computer takes the measure word 部 and not 台. New texts should follow the terms used here. Corner
 * brackets 「」 mark quoted labels and menu paths, so no double quote needs escaping inside the
 * strings.
 */
export const traditionalChineseAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "輸入 0 可暫停此成員使用智能體。",
  "at_home.agent-marketplace.approval.slots": "會新增 {count} 個智能體",
  "at_home.settings.account.preferences.language_hint": "僅適用於這部電腦。",
  "at_home.settings.agents.directory_cloud_agents": "AI 隊友",
  "at_home.settings.agents.directory_new_agent_hint": "在 Orvane 或其他程式中",
  "at_home.settings.agents.profile_runtime_cloud": "AI 隊友",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint": "輸入 0 可暫停此智能體。",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "輸入積分數量；留空儲存則不設上限。0 會暫停此智能體。",
  "at_home.settings.agents.create.runtime_cloud": "在 Orvane 中",
  "at_home.settings.agents.create.runtime_cloud_hint": "Orvane 運行時隨時可用",
  "at_home.settings.threads.member_limit_hint":
    "你可以繼續傳送訊息，但在 {date} 上限重設或空間管理員提高上限之前，智能體不會回覆你。",
  "at_home.settings.threads.member_paused_title": "你的智能體使用已暫停",
  "at_home.settings.threads.member_paused_hint":
    "空間管理員將你的每月積分上限設為 0。你可以繼續傳送訊息，但在管理員提高上限之前，智能體不會回覆你。",
  "at_home.settings.threads.billing_notice.member_limit":
    "你在此空間已達到每月積分上限，因此智能體不會回覆你。空間管理員可以提高上限。",
  "at_home.settings.threads.credits_stop.member_paused": "你在此空間的智能體使用已暫停。",
  "at_home.settings.computers.auto_allow_section": "AI 隊友",
  "at_home.settings.computers.auto_allow_off_hint":
    "智能體在這部電腦上寫檔案、執行指令或使用應用程式前，會先在對話中徵求你的同意。",
  "at_home.settings.computers.auto_allow_on_hint":
    "智能體可在所有對話中直接在這部電腦上寫檔案、執行指令和使用應用程式，毋須詢問。",
  "at_home.settings.computers.auto_allow_confirm_title": "允許智能體不經詢問操作 {name}？",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "在你的所有一對一對話中，智能體將能讀寫檔案和執行指令，且不顯示審批卡片。你可以隨時關閉。",
  "at_home.settings.connectors.approval.title": "使用你的 {title} 帳戶？",
  "at_home.settings.connectors.approval.group_hint":
    "注意：「在此群組中一律允許」會讓此群組中的每個人（包括之後加入的成員）都能讓智能體使用此帳戶；每次使用仍需你批准，你可以在「設定 → 連接器」中撤銷。",
  "at_home.settings.connectors.approval.agent_hint":
    "{agent} 由 {creator} 建立，因此它讀取的內容可能被 {creator} 和此智能體的其他用戶看到；每次使用仍需你批准，你可以在「設定 → 連接器」中撤銷。",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "{agent} 由其他成員建立，因此它讀取的內容可能被建立者和此智能體的其他用戶看到；每次使用仍需你批准，你可以在「設定 → 連接器」中撤銷。",
  "at_home.settings.connectors.card.connect_hint_group":
    "智能體需要你的 {title} 帳戶才能繼續。在這裏連接也會允許在 {group} 中使用：此群組中的每個人都能讓智能體使用它，每次使用都需要你批准。你可以在「設定 → 連接器」中更改。",
  "at_home.settings.billing.credits_history_description":
    "查看此空間的每一筆積分發放、調整和智能體扣費。",
  "at_home.desktop.my_computer.access_hint": "{name} · 關閉後，智能體將無法存取這部電腦。",
};
