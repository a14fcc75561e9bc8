/*
 * Supplies the Simplified Chinese texts for agent limits, computer access and connected accounts,
 * looked up by the keys that AtHomeTranslation takes from the English catalog. The object holds no
 * logic; placeholders in braces receive their values when a text is shown. The reader is addressed
 * with the informal 你, not 您, which keeps the tone even from one text to the next.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * One wording serves every count, since Chinese nouns have no plural: 1 gives "会添加 1 个智能体" and 3
 * gives "会添加 3 个智能体". In the budget hint, a field saved blank (留空) means no upper limit, while 0
 * pauses the agent, so the two must not be merged. The approval hints put {agent} before
 * {creator}, which works because placeholders are matched by name.
 */
export const simplifiedChineseAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "输入 0 可暂停此成员使用智能体。",
  "at_home.agent-marketplace.approval.slots": "会添加 {count} 个智能体",
  "at_home.settings.account.preferences.language_hint": "仅适用于这台电脑。",
  "at_home.settings.agents.directory_cloud_agents": "AI 队友",
  "at_home.settings.agents.directory_new_agent_hint": "在 Orvane 或其他程序中",
  "at_home.settings.agents.profile_runtime_cloud": "AI 队友",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint": "输入 0 可暂停此智能体。",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "输入积分数量；留空保存则不设上限。0 会暂停此智能体。",
  "at_home.settings.agents.create.runtime_cloud": "在 Orvane 中",
  "at_home.settings.agents.create.runtime_cloud_hint": "Orvane 运行时随时可用",
  "at_home.settings.threads.member_limit_hint":
    "你可以继续发送消息，但在 {date} 上限重置或空间管理员提高上限之前，智能体不会回复你。",
  "at_home.settings.threads.member_paused_title": "你的智能体使用已暂停",
  "at_home.settings.threads.member_paused_hint":
    "空间管理员将你的每月积分上限设为 0。你可以继续发送消息，但在管理员提高上限之前，智能体不会回复你。",
  "at_home.settings.threads.billing_notice.member_limit":
    "你在这个空间已达到每月积分上限，智能体暂时不会回复你。空间管理员可以提高上限。",
  "at_home.settings.threads.credits_stop.member_paused": "你在此空间的智能体使用已暂停。",
  "at_home.settings.computers.auto_allow_section": "AI 队友",
  "at_home.settings.computers.auto_allow_off_hint":
    "智能体在这台电脑上写文件、运行命令或使用应用前，会先在对话中征求你的同意。",
  "at_home.settings.computers.auto_allow_on_hint":
    "智能体可在所有对话中直接在这台电脑上写文件、运行命令和使用应用，无需询问。",
  "at_home.settings.computers.auto_allow_confirm_title": "允许智能体不经询问操作 {name}？",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "在你的所有一对一对话中，智能体将能读写文件和运行命令，且不显示审批卡片。你可以随时关闭。",
  "at_home.settings.connectors.approval.title": "使用你的 {title} 账号？",
  "at_home.settings.connectors.approval.group_hint":
    "注意：「在此群聊中始终允许」会让此群聊中的每个人（包括之后加入的成员）都能让智能体使用此账号；每次使用仍需你批准，你可以在「设置 → 连接器」中撤销。",
  "at_home.settings.connectors.approval.agent_hint":
    "{agent} 由 {creator} 创建，因此它读取的内容可能被 {creator} 和此智能体的其他用户看到；每次使用仍需你批准，你可以在「设置 → 连接器」中撤销。",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "{agent} 由其他成员创建，因此它读取的内容可能被创建者和此智能体的其他用户看到；每次使用仍需你批准，你可以在「设置 → 连接器」中撤销。",
  "at_home.settings.connectors.card.connect_hint_group":
    "智能体需要你的 {title} 账号才能继续。在这里连接也会允许在 {group} 中使用：此群聊中的每个人都能让智能体使用它，每次使用都需要你批准。你可以在「设置 → 连接器」中更改。",
  "at_home.settings.billing.credits_history_description":
    "查看此空间的每一笔积分发放、调整和智能体扣费。",
  "at_home.desktop.my_computer.access_hint": "{name} · 关闭后，智能体将无法访问这台电脑。",
};
