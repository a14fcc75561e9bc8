/*
 * Holds the Japanese texts under the key set that AtHomeTranslation derives from the English
 * catalog, covering usage limits, permissions on a computer and account approvals. Nothing is
 * computed here: a text is looked up by key and its braced names are filled in later. Because
 * values are matched by name and not by position, a sentence may place them in whatever order
 * Japanese grammar wants.
 */
import type { AtHomeTranslation } from "../en.ts";

/**
 * The agent count needs no plural branches: {count} stands before the counter 件, so 1 and 5 give
 * "1 件" and "5 件" with the rest unchanged. In agent_hint {agent} comes first and {creator} appears
 * twice, and both places take the same value. agent_hint_unknown is worded without {creator}, for
 * the case where no name can be given. The path 「設定 → コネクタ」 is written out in four texts, so
 * renaming that menu means changing all four.
 */
export const japaneseAtHome: AtHomeTranslation = {
  "at_home.workspace.credit_limit_hint":
    "0 を入力すると、このメンバーのエージェント利用が一時停止します。",
  "at_home.agent-marketplace.approval.slots": "{count} 件のエージェントを追加します",
  "at_home.settings.account.preferences.language_hint": "このコンピューターにのみ適用されます。",
  "at_home.settings.agents.directory_cloud_agents": "AI チームメイト",
  "at_home.settings.agents.directory_new_agent_hint": "Orvane または別のプログラムで",
  "at_home.settings.agents.profile_runtime_cloud": "AI チームメイト",
  "at_home.settings.agents.page_pill_cloud": "AI",
  "at_home.settings.agents.field_monthly_budget_hint":
    "0 を入力すると、このエージェントが一時停止します。",
  "at_home.settings.agents.field_monthly_budget_blank_hint":
    "クレジット数を入力してください。空欄で保存すると上限なしのままです。0 でこのエージェントが一時停止します。",
  "at_home.settings.agents.create.runtime_cloud": "Orvane の中",
  "at_home.settings.agents.create.runtime_cloud_hint": "Orvane の起動中はいつでも使えます",
  "at_home.settings.threads.member_limit_hint":
    "メッセージは引き続き送れますが、{date} に上限がリセットされるか、スペースの管理者が引き上げるまで、エージェントはあなたに返信しません。",
  "at_home.settings.threads.member_paused_title": "エージェントの利用が一時停止されています",
  "at_home.settings.threads.member_paused_hint":
    "スペースの管理者があなたの月間クレジット上限を 0 に設定しました。メッセージは引き続き送れますが、管理者が引き上げるまでエージェントはあなたに返信しません。",
  "at_home.settings.threads.billing_notice.member_limit":
    "このスペースでの月間クレジット上限に達したため、エージェントはあなたに返信しません。スペースの管理者が上限を引き上げられます。",
  "at_home.settings.threads.credits_stop.member_paused":
    "このスペースでのエージェントの利用が一時停止されています。",
  "at_home.settings.computers.auto_allow_section": "AI チームメイト",
  "at_home.settings.computers.auto_allow_off_hint":
    "エージェントは、このコンピューターでファイルの書き込み、コマンドの実行、アプリの使用をする前に、会話で確認します。",
  "at_home.settings.computers.auto_allow_on_hint":
    "エージェントは、すべての会話で確認なしに、このコンピューターでファイルの書き込み、コマンドの実行、アプリの使用をします。",
  "at_home.settings.computers.auto_allow_confirm_title":
    "エージェントに確認なしで {name} を操作させますか？",
  "at_home.settings.computers.my_computer.auto_allow_all_confirm_body":
    "すべての 1 対 1 の会話で、エージェントが承認カードなしにファイルの読み書きとコマンドの実行をできるようになります。いつでもオフにできます。",
  "at_home.settings.connectors.approval.title": "あなたの {title} アカウントを使いますか？",
  "at_home.settings.connectors.approval.group_hint":
    "注：「このグループで常に許可」にすると、このグループの全員（後から参加する人も含む）が、エージェントにこのアカウントを使わせることができます。使うたびに引き続きあなたの承認が必要で、「設定 → コネクタ」で取り消せます。",
  "at_home.settings.connectors.approval.agent_hint":
    "{agent} は {creator} が作成したため、読んだ内容が {creator} やこのエージェントのほかの利用者に見える可能性があります。使うたびに引き続きあなたの承認が必要で、「設定 → コネクタ」で取り消せます。",
  "at_home.settings.connectors.approval.agent_hint_unknown":
    "{agent} は別のメンバーが作成したため、読んだ内容が作成者やこのエージェントのほかの利用者に見える可能性があります。使うたびに引き続きあなたの承認が必要で、「設定 → コネクタ」で取り消せます。",
  "at_home.settings.connectors.card.connect_hint_group":
    "続けるには、エージェントにあなたの {title} アカウントが必要です。ここで接続すると「{group}」でも許可され、このグループの全員がエージェントに使わせることができます。使うたびにあなたの承認が必要です。「設定 → コネクタ」で変更できます。",
  "at_home.settings.billing.credits_history_description":
    "このスペースのクレジットの付与、調整、エージェントの利用料をすべて確認できます。",
  "at_home.desktop.my_computer.access_hint":
    "{name} · オフにすると、エージェントはこのコンピューターにアクセスできなくなります。",
};
