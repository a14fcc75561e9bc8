/*
 * Holds the Portuguese texts that tell a member what agents may do: how credit limits stop them,
 * when they ask before acting on a computer, and who can make them use a connected account. The
 * texts are constants chosen by key, with braced names filled in when one is shown.
 * AtHomeTranslation ties the keys to the English catalog, so a key is added or renamed there
 * first. Several texts describe two sides of one setting, such as the auto_allow_off and
 * auto_allow_on hints, which list the same three actions; a change to what the setting covers has
 * to reach both.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * A count of 1 picks the one branch, "Adiciona 1 agente", and 4 picks other, "Adiciona 4 agentes".
 * Under the CLDR rules for pt, 0 also falls into one, unlike in Spanish, so printing # there
 * instead of a fixed 1 matters. {date} follows "em", so a value such as "1 de maio" fits, while
 * one with its own preposition would not. group_hint spells out that the permission also reaches
 * people who join later, though each use still needs the owner's approval. Its inner quotation
 * uses curly marks, which do not end the double-quoted string.
 */
export const portugueseAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint": "Digite 0 para pausar o uso de agentes por este membro.",
  "at_home.agent-marketplace.approval.slots":
    "Adiciona {count, plural, one {# agente} other {# agentes}}",
  "at_home.settings.account.preferences.language_hint": "Vale só para este computador.",
  "at_home.settings.agents.directory_cloud_agents": "Parceiros de IA",
  "at_home.settings.agents.directory_new_agent_hint": "No Orvane ou em outro programa",
  "at_home.settings.agents.profile_runtime_cloud": "Parceiro de IA",
  "at_home.settings.agents.page_pill_cloud": "IA",
  "at_home.settings.agents.field_monthly_budget_hint": "Digite 0 para pausar este agente.",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "Digite um número de créditos; em branco, fica sem limite. 0 pausa este agente.",
  "at_home.settings.agents.create.runtime_cloud": "No próprio Orvane",
  "at_home.settings.agents.create.runtime_cloud_hint":
    "Disponível sempre que o Orvane estiver aberto",
  "at_home.settings.threads.member_limit_hint":
    "Você pode continuar enviando mensagens, mas os agentes não responderão a você até o limite recomeçar em {date} ou um administrador aumentá-lo.",
  "at_home.settings.threads.member_paused_title": "Seu uso de agentes está pausado",
  "at_home.settings.threads.member_paused_hint":
    "Um administrador definiu seu limite mensal de créditos como 0. Você pode continuar enviando mensagens, mas os agentes não responderão a você até ele ser aumentado.",
  "at_home.settings.threads.billing_notice.member_limit":
    "Você atingiu seu limite mensal de créditos neste espaço, então os agentes não estão respondendo a você. Um administrador do espaço pode aumentar o limite.",
  "at_home.settings.threads.credits_stop.member_paused":
    "Seu uso de agentes está pausado neste espaço.",
  "at_home.settings.computers.auto_allow_section": "Parceiros de IA",
  "at_home.settings.computers.auto_allow_off_hint":
    "Os agentes perguntam na conversa antes de gravar arquivos, executar comandos ou usar um app neste computador.",
  "at_home.settings.computers.auto_allow_on_hint":
    "Os agentes gravam arquivos, executam comandos e usam apps neste computador sem perguntar, em todas as conversas.",
  "at_home.settings.computers.auto_allow_confirm_title":
    "Deixar agentes operarem {name} sem perguntar?",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "Os agentes, em todas as suas conversas individuais, poderão ler e gravar arquivos e executar comandos sem mostrar um cartão de aprovação. Você pode desativar isso a qualquer momento.",
  "at_home.settings.connectors.approval.title": "Usar sua conta de {title}?",
  "at_home.settings.connectors.approval.group_hint":
    "Nota: “Sempre permitir neste grupo” deixa todos deste grupo (inclusive quem entrar depois) pedirem aos agentes que usem esta conta; cada uso ainda precisa da sua aprovação, e você pode desfazer isso em Configurações → Conectores.",
  "at_home.settings.connectors.approval.agent_hint":
    "{creator} criou {agent}, então o que ele lê pode ser visto por {creator} e por outros usuários deste agente; cada uso ainda precisa da sua aprovação, e você pode desfazer isso em Configurações → Conectores.",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "Outro membro criou {agent}, então o que ele lê pode ser visto pelo criador e por outros usuários deste agente; cada uso ainda precisa da sua aprovação, e você pode desfazer isso em Configurações → Conectores.",
  "at_home.settings.connectors.card.connect_hint_group":
    "O agente precisa da sua conta de {title} para continuar. Conectá-la aqui também a permite em {group}: todos deste grupo podem pedir aos agentes que a usem, e cada uso precisa da sua aprovação. Você pode mudar isso em Configurações → Conectores.",
  "at_home.settings.billing.credits_history_description":
    "Revise cada concessão, ajuste e cobrança de agentes neste espaço.",
  "at_home.desktop.my_computer.access_hint":
    "{name} · Se você desativar, os agentes não poderão acessar este computador.",
};
