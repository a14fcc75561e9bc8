/*
 * Gives the interface its Korean wording about pausing agents, spending limits, access to a
 * computer and the use of a member's accounts. The object is static data typed by
 * AtHomeTranslation, so its keys follow the English catalog and a stray key fails type checking.
 * Full sentences end in the polite 요 style, and the reader is referred to as 나 or 내, which a new
 * text should keep up.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * The Korean object particle depends on the last sound of the word before it: 노트북 takes 을, 컴퓨터
 * takes 를. The values of {name} and {agent} are not known here, so both forms are written as 을(를),
 * directly after the brace and without a space. {creator} avoids the question through the suffix
 * 님, which ends in a consonant whatever the name is, so the particles after it are fixed. The
 * count needs no plural form: {count}개 fits 1 as well as 5.
 */
export const koreanAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "0을 입력하면 이 멤버의 에이전트 사용이 일시 중지돼요.",
  "at_home.agent-marketplace.approval.slots": "에이전트 {count}개를 추가해요",
  "at_home.settings.account.preferences.language_hint": "이 컴퓨터에만 적용돼요.",
  "at_home.settings.agents.directory_cloud_agents": "AI 팀원",
  "at_home.settings.agents.directory_new_agent_hint": "Orvane 또는 다른 프로그램에서",
  "at_home.settings.agents.profile_runtime_cloud": "AI 팀원",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint": "0을 입력하면 이 에이전트가 일시 중지돼요.",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "크레딧 수를 입력하세요. 비워 두고 저장하면 한도가 없어요. 0을 입력하면 이 에이전트가 일시 중지돼요.",
  "at_home.settings.agents.create.runtime_cloud": "Orvane 자체",
  "at_home.settings.agents.create.runtime_cloud_hint": "Orvane이 실행 중이면 언제든 사용 가능",
  "at_home.settings.threads.member_limit_hint":
    "메시지는 계속 보낼 수 있지만, {date}에 한도가 초기화되거나 스페이스 관리자가 올릴 때까지 에이전트는 나에게 답하지 않아요.",
  "at_home.settings.threads.member_paused_title": "에이전트 사용이 일시 중지되었어요",
  "at_home.settings.threads.member_paused_hint":
    "스페이스 관리자가 내 월간 크레딧 한도를 0으로 설정했어요. 메시지는 계속 보낼 수 있지만, 관리자가 올릴 때까지 에이전트는 나에게 답하지 않아요.",
  "at_home.settings.threads.billing_notice.member_limit":
    "이 스페이스에서 월간 크레딧 한도에 도달해 에이전트가 나에게 답하지 않아요. 스페이스 관리자가 한도를 올릴 수 있어요.",
  "at_home.settings.threads.credits_stop.member_paused":
    "이 스페이스에서 에이전트 사용이 일시 중지되었어요.",
  "at_home.settings.computers.auto_allow_section": "AI 팀원",
  "at_home.settings.computers.auto_allow_off_hint":
    "에이전트는 이 컴퓨터에서 파일을 쓰거나 명령을 실행하거나 앱을 쓰기 전에 대화에서 물어봐요.",
  "at_home.settings.computers.auto_allow_on_hint":
    "에이전트가 모든 대화에서 묻지 않고 이 컴퓨터에서 파일을 쓰고 명령을 실행하고 앱을 사용해요.",
  "at_home.settings.computers.auto_allow_confirm_title":
    "에이전트가 묻지 않고 {name}을(를) 조작하게 할까요?",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "모든 1:1 대화에서 에이전트가 승인 카드 없이 파일을 읽고 쓰고 명령을 실행할 수 있게 돼요. 언제든지 끌 수 있어요.",
  "at_home.settings.connectors.approval.title": "내 {title} 계정을 사용할까요?",
  "at_home.settings.connectors.approval.group_hint":
    "참고: ‘이 그룹에서 항상 허용’을 누르면 이 그룹의 모든 사람(나중에 들어오는 멤버 포함)이 에이전트에게 이 계정을 사용하게 할 수 있어요. 사용할 때마다 여전히 내 승인이 필요하며 설정 → 커넥터에서 되돌릴 수 있어요.",
  "at_home.settings.connectors.approval.agent_hint":
    "{creator}님이 {agent}을(를) 만들었으므로 읽은 내용을 {creator}님과 이 에이전트의 다른 사용자가 볼 수 있어요. 사용할 때마다 여전히 내 승인이 필요하며 설정 → 커넥터에서 되돌릴 수 있어요.",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "다른 멤버가 {agent}을(를) 만들었으므로 읽은 내용을 만든 사람과 이 에이전트의 다른 사용자가 볼 수 있어요. 사용할 때마다 여전히 내 승인이 필요하며 설정 → 커넥터에서 되돌릴 수 있어요.",
  "at_home.settings.connectors.card.connect_hint_group":
    "계속하려면 에이전트에게 내 {title} 계정이 필요해요. 여기서 연결하면 {group}에서도 허용되어 이 그룹의 모든 사람이 에이전트에게 사용하게 할 수 있어요. 사용할 때마다 내 승인이 필요해요. 설정 → 커넥터에서 바꿀 수 있어요.",
  "at_home.settings.billing.credits_history_description":
    "이 스페이스의 모든 크레딧 지급, 조정, 에이전트 사용료를 확인하세요.",
  "at_home.desktop.my_computer.access_hint":
    "{name} · 끄면 에이전트가 이 컴퓨터에 접근할 수 없어요.",
};
