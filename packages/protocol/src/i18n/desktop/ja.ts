/*
 * Supplies the Japanese wording of the desktop app as one flat object that maps dotted message
 * keys to strings, with no logic of its own. The import is type-only, so it vanishes at compile
 * time and this table pulls in nothing from the English module when it runs; the type serves just
 * to let the compiler check the object's shape. Text in braces is a slot for a value given when
 * the message is formatted, and two of the schedule entries also use ICU plural syntax. Keys are
 * looked up by name, so the order of entries carries no meaning.
 */
import type { DesktopTranslation } from "./en.ts";

/**
 * Slot names such as {name} must stay exactly as spelled, since values are matched by name; their
 * order may follow Japanese grammar. With count 12 and number 3, "desktop.palette.hit" puts the
 * total first: 12件中3件目. Units sit in the text, so percent 40 gives 40% and must arrive without its
 * sign. Japanese has a single plural category, so the plural entries need just an "other" branch:
 * day 15 and time 9:00 give 毎月15日 9:00 whatever the count. In "desktop.schedule.at" the outer
 * braces delimit that branch and the inner pair is the {time} slot, so dropping either pair
 * changes the output.
 */
export const japanese: DesktopTranslation = {
  "desktop.about.changelog": "新機能",
  "desktop.about.check_failed": "アップデートを確認できませんでした。",
  "desktop.about.check_updates": "アップデートを確認",
  "desktop.about.checking": "アップデートを確認中…",
  "desktop.about.current_tag": "現在",
  "desktop.about.install_update": "再起動してアップデート（{version}）",
  "desktop.about.new_tag": "新着",
  "desktop.about.new_version": "Orvane {version} を利用できます",
  "desktop.about.retry": "再試行",
  "desktop.about.title": "情報とアップデート",
  "desktop.about.up_to_date": "Orvane は最新です。",
  "desktop.about.update_failed": "アップデートできませんでした。",
  "desktop.about.version": "バージョン {version}",
  "desktop.account.delete_body":
    "ログアウトされます。アカウント、エージェントとの会話、接続したアカウントはすぐに削除され、元に戻せません。共有スペースで送信したメッセージは残ります。ほかの人も書き込み、今はあなただけが参加している非公開グループは、メッセージも含めてスペースの所有者に引き継がれます。",
  "desktop.account.delete_hint":
    "Orvane アカウントを閉じてログアウトします。データはすぐに削除されます。",
  "desktop.accounts.here": "このコンピューター",
  "desktop.accounts.join": "別のスペースに参加…",
  "desktop.accounts.join_body":
    "受け取った招待を貼り付けてください。招待がない場合は、このコンピューターに別の名前でログインします。",
  "desktop.accounts.join_title": "別のスペースに参加",
  "desktop.accounts.link_hint":
    "リンクを使うと、そこでアカウントが開きます。使えるのは 1 週間以内に 1 回だけです。リンクを持つ人は誰でも入れるので、ほかの人に見せないでください。新しいリンクを作ると、前のものは無効になります。",
  "desktop.accounts.link_make": "リンクを作成",
  "desktop.accounts.link_title": "別のコンピューターでログイン",
  "desktop.accounts.other_title": "この会話はアカウント「{name}」のものです",
  "desktop.accounts.sign_out_body": "戻るまで、そこからの連絡は届きません。",
  "desktop.accounts.sign_out_forgotten":
    "そこで見た内容はこのコンピューターから削除されます。戻るにはログイン用リンクが必要です。先に「設定 → セキュリティ」で作成するか、サービスの管理者にもらってください。",
  "desktop.accounts.sign_out_keep": "このコンピューターに戻る方法を残す",
  "desktop.accounts.sign_out_kept":
    "アカウントは、書いたものもそのままにログイン画面で待っています。1 回押すだけで開きます。このコンピューターを使う人は誰でも開けるので、自分のものでない場合は残さないでください。",
  "desktop.accounts.sign_out_title": "{place} からログアウトしますか？",
  "desktop.accounts.sign_out_unsent":
    "まだ送信されていない文章があります。ログアウトすると、このコンピューターから削除されます。",
  "desktop.accounts.sign_out_waits":
    "まだ送信されていない文章があります。戻ってくるまで、このコンピューターで待っています。",
  "desktop.accounts.signed_out": "ログアウト済み",
  "desktop.accounts.switch": "このアカウントに切り替える",
  "desktop.agent.delete_log_body": "エージェントはその内容を完全に忘れます。",
  "desktop.agent.file_changed":
    "書き始めたあとで、このファイルが変更されました。保存すると、その変更は置き換えられます。",
  "desktop.agents.archive_hint":
    "アーカイブしたエージェントは誰にも答えません。データは残り、あとで復元できます。",
  "desktop.agents.default_level": "デフォルト",
  "desktop.agents.most_made":
    "ここで 1 人が作成できるエージェントの上限に達しました。1 つアーカイブすると追加できます。",
  "desktop.agents.restore_hint": "このエージェントを復元すると、また答えるようになります。",
  "desktop.agents.until_a_model":
    "これはモデルが回答するようになると反映されます。それまでの回答は、あらかじめ書かれたものです。",
  "desktop.artifact.rerun": "もう一度実行",
  "desktop.artifact.stopped":
    "このファイルはメモリを使いすぎたか応答しなくなったため、停止しました。",
  "desktop.bootstrap.kernel_unreachable":
    "Orvane のコアに接続できません。Orvane を再インストールするか、サポートにお問い合わせください。",
  "desktop.card.stopped":
    "このコンテンツはメモリを使いすぎたか応答しなくなったため、停止しました。",
  "desktop.guest.interrupts": "このコンテンツは操作を繰り返し妨げたため、停止されました。",
  "desktop.card.timeline_current": "進行中",
  "desktop.card.timeline_done": "完了",
  "desktop.card.timeline_upcoming": "これから",
  "desktop.card.tool_server": "ツールサーバー",
  "desktop.card.unsupported_body":
    "このバージョンではまだこのカードを表示できません。ブラウザで orvane.app を開いて対応するか、アプリをアップデートしてから確認してください。",
  "desktop.card.unsupported_title": "ウェブで対応してください",
  "desktop.chat.agent_writing": "返信を書いています…",
  "desktop.chat.search": "メッセージを検索",
  "desktop.chat.unsent_banner": "送信できなかったメッセージがあります",
  "desktop.composer.attachment_ready": "送信できます",
  "desktop.composer.back_here": "ここに戻る",
  "desktop.composer.cancel_reply": "返信をキャンセル",
  "desktop.composer.jump_to_message": "元のメッセージへ移動",
  "desktop.composer.mention_all_hint": "このグループの全員に通知",
  "desktop.composer.mention_button": "メンション（@）",
  "desktop.composer.mention_menu": "エージェントまたはメンバーをメンション",
  "desktop.composer.pasted_badge": "PASTED",
  "desktop.composer.preview_file": "{name} をプレビュー",
  "desktop.composer.remove_quote": "引用を削除",
  "desktop.composer.replying_to": "{name} に返信：",
  "desktop.composer.speech_language_current": "認識言語：{language}",
  "desktop.computer.badge": "この Mac",
  "desktop.computer.computer_use_hint": "「アクセシビリティ」と「画面収録」の権限が必要です。",
  "desktop.computer.computer_use_title": "コンピューターの操作を許可",
  "desktop.computer.confirm_connect": "このコンピューターを接続",
  "desktop.computer.connect": "このコンピューターを接続",
  "desktop.computer.connect_hint":
    "あなたのスペースのエージェントがこのコンピューターで作業できるようにします。",
  "desktop.computer.connect_title": "このスペースを接続",
  "desktop.computer.controlling": "{operator} が {app} を使用中",
  "desktop.computer.description":
    "Orvane デスクトップ版にログインすると、クラウドエージェントがすべてのスペースからコンピューターにアクセスできます。",
  "desktop.computer.disconnect": "このコンピューターの接続を解除",
  "desktop.computer.host_unavailable":
    "Orvane Host が応答しません。しばらくしてからもう一度お試しください。",
  "desktop.computer.in_use":
    "接続を解除する前に、このコンピューターの Orvane エージェントを別のコンピューターに割り当ててください。",
  "desktop.computer.keep_awake_ac_hint":
    "実行中のタスクとコマンドは、すでにアイドル時のスリープを防ぎます。オンにすると、電源接続中はアイドル時やロック中でもスリープせず、リモートから利用できます。",
  "desktop.computer.keep_awake_ac_title": "電源アダプタ接続中はスリープしない",
  "desktop.computer.linked": "接続済み",
  "desktop.computer.not_linked": "未接続",
  "desktop.computer.permission_accessibility": "アクセシビリティ",
  "desktop.computer.permission_granted": "許可済み",
  "desktop.computer.permission_open": "システム設定でオンにする",
  "desktop.computer.permission_screen_recording": "画面収録",
  "desktop.computer.permissions_title": "システムの権限",
  "desktop.computer.power_title": "電源とスリープ",
  "desktop.computer.risky_command": "ファイルの削除または権限の昇格を含みます",
  "desktop.computer.space_connect_hint":
    "このコンピューターを接続すると、Claude Code や Codex などのローカルエージェントをこのスペースで動かせます。",
  "desktop.computer.stop_hint":
    "停止するには、画面右下の Orvane Host パネルで「停止」をクリックしてください",
  "desktop.computer.title": "このコンピューター",
  "desktop.computer.unconfirmed": "未確認",
  "desktop.conversation.agent_info": "このエージェントについて",
  "desktop.conversation.details": "詳細",
  "desktop.conversation.empty_hint":
    "メッセージを入力するか、ファイルをドロップするか、音声入力を使ってください。",
  "desktop.conversation.empty_hint_typed":
    "メッセージを入力するか、ファイルをドロップしてください。",
  "desktop.conversation.empty_title": "{name} と会話を始める",
  "desktop.conversation.files_go": "中のファイルも削除されます。必要なものは先に保存してください。",
  "desktop.conversation.render_failed": "この会話で問題が発生しました。",
  "desktop.conversation.search_placeholder": "この会話を検索",
  "desktop.conversation.select": "会話を選択してください",
  "desktop.conversation.stop": "停止",
  "desktop.conversation.waiting_for_answer": "あなたの返事を待っています",
  "desktop.conversation.waiting_for_decision": "上のカードでの判断を待っています",
  "desktop.conversation.waiting_for_person": "{name} の返事を待っています",
  "desktop.conversation.waiting_in_group": "返事を待っています",
  "desktop.conversation.step_failed": "失敗",
  "desktop.conversation.step_stopped": "停止",
  "desktop.credits.free_daily_hit": "本日の無料クレジットを使い切りました。",
  "desktop.credits.member_budget_hit": "このスペースでの今月のクレジットを使い切りました。",
  "desktop.credits.member_budget_low": "このスペースでの今月のクレジットが残りわずかです。",
  "desktop.credits.past_due":
    "前回の支払いに失敗しました。続けるには支払い方法を更新してください。",
  "desktop.credits.stop_hint":
    "クレジットを追加するかプランをアップグレードしてから、「続ける」をクリックするとエージェントの作業を再開できます。",
  "desktop.credits.stop_hint_named":
    "クレジットを追加するかプランをアップグレードしてから、「続ける」をクリックすると {name} が現在の作業を終えます。",
  "desktop.credits.stop_resumed":
    "クレジットが再び使えるようになりました。エージェントが作業を続けます。",
  "desktop.credits.stop_title": "クレジットを使い切ったため、エージェントは返信を一時停止しました",
  "desktop.credits.trial_ending": "試用期間がまもなく終了します。",
  "desktop.credits.upgrade_pro": "Pro にアップグレード",
  "desktop.credits.workspace_depleted": "このスペースにはクレジットが残っていません。",
  "desktop.credits.workspace_low": "このスペースのクレジットが残りわずかです。",
  "desktop.diagnostics.crash_account": "{name}（{place}）として続ける",
  "desktop.diagnostics.crash_body":
    "このウィンドウで予期しないエラーが発生しました。続けるには再読み込みしてください。",
  "desktop.diagnostics.crash_sign_out": "{place} からサインアウト",
  "desktop.diagnostics.crash_title": "問題が発生しました",
  "desktop.diagnostics.export_failed_body":
    "ファイルを書き込めませんでした。別の場所をお試しください。",
  "desktop.diagnostics.export_failed_title": "診断情報を書き出せませんでした",
  "desktop.diagnostics.reload": "再読み込み",
  "desktop.diagnostics.save_title": "診断情報を書き出す",
  "desktop.error.account_changed": "アカウントが変更されました。もう一度お試しください。",
  "desktop.error.already_run":
    "このタスクは予定の回数をすでに実行しました。もう一度実行するには「今すぐ実行」を選んでください。",
  "desktop.error.already_running": "このタスクは実行中か、会話であなたの返答を待っています。",
  "desktop.error.disk_full": "ディスクがいっぱいです。空きを作ってから、もう一度お試しください。",
  "desktop.error.file_lost":
    "添付ファイルの一つが送信前に失われました。文章をコピーし、このメッセージを削除してから、ファイルを添付し直してください。",
  "desktop.error.file_unreadable":
    "ファイルが読み取れなくなりました。元の場所に戻すか、もう一度選択してください。",
  "desktop.error.generic": "問題が発生しました。もう一度お試しください。",
  "desktop.error.offline": "接続できません。ネットワークを確認してもう一度お試しください。",
  "desktop.error.reauth_required": "ログインの期限が切れました。もう一度ログインしてください。",
  "desktop.error.sent_elsewhere":
    "代わりに別の文章が、別のコンピューターから送信されています。これも送信する場合は再試行し、不要ならこのメッセージを削除してください。",
  "desktop.error.service_full": "サービスの空き容量がありません。管理者に知らせてください。",
  "desktop.error.signed_out": "ログアウトしています。もう一度ログインしてください。",
  "desktop.error.timeout": "時間がかかりすぎました。もう一度お試しください。",
  "desktop.error.too_many_requests":
    "処理を待っている依頼が多すぎます。一部が終わってから、もう一度お試しください。",
  "desktop.forward.description": "「{name}」を入力欄に追加する会話を選んでください。",
  "desktop.forward.search_placeholder": "エージェント、グループ、メンバーを検索…",
  "desktop.forward.sent_to_composer": "{target} の入力欄に追加しました",
  "desktop.forward.title": "会話に転送",
  "desktop.group.last_body":
    "このグループに残っているのはあなただけです。退出すると誰も開けなくなるため、すべてのメッセージとともに削除されます。",
  "desktop.group.last_title": "「{name}」を削除しますか？",
  "desktop.group.leave_body":
    "このグループを読めなくなります。戻るには、グループの誰かに追加してもらう必要があります。",
  "desktop.group.leave_title": "「{name}」から退出しますか？",
  "desktop.host_confirm.cancel": "キャンセル",
  "desktop.host_confirm.computer_use": "コンピューターの操作も許可",
  "desktop.host_confirm.confirm": "確認",
  "desktop.host_confirm.confirm_detail":
    "このコンピューターは、以前の設定などによりすでにこのスペースに接続されています。確認すると、Orvane が接続を管理し、切断されたときは自動的に再接続します。承認されていない操作は、先に確認を求めます。\n\nキャンセルしても接続は続きます。解除するには「設定」›「ローカルコンピューター」を開いてください。",
  "desktop.host_confirm.confirm_message":
    "{site} の「{workspace}」へのこのコンピューターの接続を確認しますか？",
  "desktop.host_confirm.connect": "接続",
  "desktop.host_confirm.detail":
    "接続すると、エージェントは頼まれたときにこの Mac のファイルやアプリで作業できます。\n\n承認されていない操作は、先に確認を求めます。「設定」›「ローカルコンピューター」でいつでも解除できます。",
  "desktop.host_confirm.detail_here":
    "接続すると、エージェントは頼まれたときにこのコンピューターのファイルを扱い、プログラムを実行できます。各エージェントは、ホームフォルダーの「Orvane」の中に専用のフォルダーを持ちます。\n\n承認されていない操作は、先に確認を求めます。「設定」›「スペースのコンピューター」でいつでも解除できます。",
  "desktop.host_confirm.detail_shared":
    "接続すると、このコンピューターのエージェントをそのスペースに入れられます。エージェントはここで、それぞれ専用のフォルダーで、あなたと、あなたが追加したグループのメンバーのために働きます。そのスペースのエージェントも、あなたと一対一で話しているときに、ここでのファイルの読み取りや変更、コマンドの実行を求めることがあります。\n\nどのエージェントも、何かをする前にこのコンピューターであなたに確認し、ほかの人が代わりに答えることはできません。ファイルは、送られないかぎりここに残ります。「設定」›「スペースのコンピューター」でいつでも解除できます。",
  "desktop.host_confirm.message": "このコンピューターを {site} の「{workspace}」に接続しますか？",
  "desktop.host_confirm.message_here": "このコンピューターを「{workspace}」に接続しますか？",
  "desktop.host_confirm.title": "このコンピューターを接続",
  "desktop.identity.copy_id": "ID をコピー",
  "desktop.identity.guest": "ゲスト",
  "desktop.inbox.all_read": "未読の活動はありません",
  "desktop.inbox.draft_prefix": "下書き：",
  "desktop.inbox.open_new_window": "新しいウィンドウで開く",
  "desktop.invite.expired": "この招待は期限切れです。",
  "desktop.invite.local_hint":
    "このリンクはこのコンピューターでのみ使えます。{workspace} はサーバーではなく、ここに保存されています。",
  "desktop.invite.revoked": "この招待は無効になりました。",
  "desktop.invite.used_up": "この招待で参加できる人数に達しました。",
  "desktop.legacy.replaced_body":
    "新しいバージョンに置き換わり、ログイン、ローカルコンピューター、設定を引き継ぎました。必要な場合はゴミ箱から戻せます。",
  "desktop.legacy.replaced_title": "以前のバージョンの Orvane をゴミ箱に入れました",
  "desktop.link.opened_behind":
    "ページはブラウザで開きます。このウィンドウの後ろにあるかもしれません。",
  "desktop.link.question": "{site} をブラウザで開きますか？",
  "desktop.markdown.code_save": "コードを保存",
  "desktop.markdown.diagram": "図",
  "desktop.markdown.diagram_failed": "この図は描画できません。",
  "desktop.markdown.diagram_streaming": "図を描画中…",
  "desktop.markdown.full_screen": "全画面表示",
  "desktop.markdown.table_save": "表を保存",
  "desktop.media.copy": "コピー",
  "desktop.media.download": "ダウンロード",
  "desktop.media.forward": "転送",
  "desktop.media.image_failed": "画像を読み込めませんでした",
  "desktop.media.next": "次へ",
  "desktop.media.original_loaded": "元の画像",
  "desktop.media.pause": "一時停止",
  "desktop.media.play": "再生",
  "desktop.media.previous": "前へ",
  "desktop.media.retry": "クリックして再試行",
  "desktop.media.seek": "シーク",
  "desktop.media.show_outside": "{host} の画像を表示",
  "desktop.media.speed": "再生速度",
  "desktop.media.view_original": "元の画像を表示",
  "desktop.media.view_original_sized": "元の画像を表示（{size}）",
  "desktop.media.viewer_label": "メディアビューア",
  "desktop.members.privacy_hint":
    "メンバーはこのスペースのエージェントを共有します。全員がエージェントと話し、覚えていることを見られます。あなたとエージェントだけの会話は、ほかのメンバーには読めません。",
  "desktop.menu.about": "{name} について",
  "desktop.menu.actual_size": "実際のサイズ",
  "desktop.menu.add_to_dictionary": "辞書に追加",
  "desktop.menu.back": "戻る",
  "desktop.menu.bring_all_to_front": "すべてを手前に移動",
  "desktop.menu.check_updates": "アップデートを確認…",
  "desktop.menu.close_window": "ウィンドウを閉じる",
  "desktop.menu.command_palette": "コマンドパレット…",
  "desktop.menu.copy": "コピー",
  "desktop.menu.copy_image": "画像をコピー",
  "desktop.menu.copy_link": "リンクをコピー",
  "desktop.menu.cut": "カット",
  "desktop.menu.edit": "編集",
  "desktop.menu.export_diagnostics": "診断情報を書き出す…",
  "desktop.menu.file": "ファイル",
  "desktop.menu.find": "検索",
  "desktop.menu.find_in_conversation": "会話内を検索…",
  "desktop.menu.find_next": "次を検索",
  "desktop.menu.find_previous": "前を検索",
  "desktop.menu.force_reload": "強制的に再読み込み",
  "desktop.menu.forward": "進む",
  "desktop.menu.go": "移動",
  "desktop.menu.help": "ヘルプ",
  "desktop.menu.hide": "{name} を隠す",
  "desktop.menu.hide_others": "ほかを隠す",
  "desktop.menu.look_up": "「{text}」を調べる",
  "desktop.menu.minimize": "しまう",
  "desktop.menu.new": "新規…",
  "desktop.menu.next_conversation": "次の会話",
  "desktop.menu.next_unread": "次の未読の会話",
  "desktop.menu.no_guesses": "候補が見つかりません",
  "desktop.menu.paste": "ペースト",
  "desktop.menu.paste_match_style": "ペーストしてスタイルを合わせる",
  "desktop.menu.previous_conversation": "前の会話",
  "desktop.menu.previous_unread": "前の未読の会話",
  "desktop.menu.quick_ask": "Quick Ask",
  "desktop.menu.quit": "{name} を終了",
  "desktop.menu.redo": "やり直す",
  "desktop.menu.reload": "再読み込み",
  "desktop.menu.search_messages": "すべてのメッセージを検索…",
  "desktop.menu.select_all": "すべてを選択",
  "desktop.menu.services": "サービス",
  "desktop.menu.settings": "設定…",
  "desktop.menu.show_all": "すべてを表示",
  "desktop.menu.toggle_full_screen": "フルスクリーンを切り替える",
  "desktop.menu.toggle_sidebar": "会話リストを表示または隠す",
  "desktop.menu.undo": "取り消す",
  "desktop.menu.view": "表示",
  "desktop.menu.website": "Orvane のウェブサイト",
  "desktop.menu.window": "ウィンドウ",
  "desktop.menu.zoom": "拡大／縮小",
  "desktop.menu.zoom_in": "拡大",
  "desktop.menu.zoom_out": "縮小",
  "desktop.message.actions": "メッセージの操作",
  "desktop.message.agent_writing_named": "{name} が返信を作成中…",
  "desktop.message.attachment_3d": "3D モデル · {size}",
  "desktop.message.attachment_svg": "ベクター画像 · {size}",
  "desktop.message.attachment_web": "インタラクティブなウェブページ · {size}",
  "desktop.message.copy": "コピー",
  "desktop.message.going": "メッセージに移動しています…",
  "desktop.message.list": "メッセージ",
  "desktop.message.open_thread": "スレッドで返信",
  "desktop.message.open_thread_window": "スレッドを新しいウィンドウで開く",
  "desktop.message.quote": "引用",
  "desktop.message.react": "リアクションを追加",
  "desktop.message.render_failed": "この内容を表示できませんでした。",
  "desktop.message.reply": "返信",
  "desktop.message.reveal_in_finder": "Finder に表示",
  "desktop.message.reveal_in_folder": "フォルダーに表示",
  "desktop.message.row": "{name}：{text}",
  "desktop.message.file": "ファイル：{name}",
  "desktop.message.sending": "送信中",
  "desktop.message.waiting": "サービスに空きができるのを待っています",
  "desktop.models.at_service":
    "このスペースのサービスを運営している人が、エージェントにモデルや新しいキーを用意できます（サービスのフォルダーの models.json）。",
  "desktop.models.found": "エージェントは {model} を使って考えています。",
  "desktop.models.lend": "モデルを接続",
  "desktop.models.missing":
    "モデルが見つかりません。モデルを接続するか、このコンピューターでモデルのプログラムを起動してください。",
  "desktop.models.scripted": "定型の回答",
  "desktop.models.title": "エージェントのためのモデル",
  "desktop.models.trouble_empty":
    "{server} は応答しますが、モデルの一覧がありません。アドレスを確認してください。多くは /v1 で終わります。",
  "desktop.models.trouble_insecure":
    "{server} は使われません。このコンピューター以外のアドレスは https:// で始まる必要があります。",
  "desktop.models.trouble_no_address":
    "{server} のアドレスが正しくありません。https://models.example/v1 のように書いてください。",
  "desktop.models.trouble_refused_key":
    "{server} がキーを受け付けません。別のキーで接続し直してください。",
  "desktop.models.trouble_unreachable":
    "{server} が応答しません。オンラインの場合は、アドレスと、サーバーが動いているかを確認してください。",
  "desktop.models.trouble_unreadable":
    "models.json を読み取れません。カンマ、引用符、かっこのどれかが抜けているかもしれません。",
  "desktop.models.until_then": "モデルがない間は、あらかじめ書かれた回答です",
  "desktop.my_computer.access_hint":
    "{name} · オフにすると、クラウドエージェントはこのコンピューターにアクセスできなくなります。",
  "desktop.my_computer.access_off": "アクセスはオフ",
  "desktop.my_computer.access_title": "このコンピューターへのアクセスを許可",
  "desktop.my_computer.connecting": "接続中",
  "desktop.my_computer.description":
    "このコンピューターを接続したスペースごとに、そのエージェントがここで作業できます。",
  "desktop.my_computer.disabled": "オフ",
  "desktop.my_computer.disconnected": "未接続",
  "desktop.my_computer.grant_all": "このコンピューター上のすべて",
  "desktop.my_computer.grant_accounts": "接続済みのアカウントを知ること",
  "desktop.my_computer.grant_take_back": "取り消す",
  "desktop.my_computer.grants_title": "確認なしで許可した会話",
  "desktop.my_computer.deeds_title": "あなたの許可を得てここで行われたこと",
  "desktop.my_computer.files_stay":
    "エージェントがここで受け取ったファイルや作成したファイルは、ホームの「Orvane」フォルダーに残ります。",
  "desktop.notification.many": "{count} 件の会話に新しいメッセージがあります",
  "desktop.notification.mentioned": "[あなたへのメンション] {preview}",
  "desktop.notification.moved":
    "「{folder}」に移動しました。Orvane が一時的にしか保管しない場所に保存されていました。",
  "desktop.notification.question": "確認したいことがあり、回答を待っています。",
  "desktop.palette.agent_profile": "エージェントのプロフィール：{name}",
  "desktop.palette.all_shortcuts": "すべてのショートカット",
  "desktop.palette.current": "現在",
  "desktop.palette.group_commands": "コマンド",
  "desktop.palette.group_other": "その他",
  "desktop.palette.group_recent": "最近のチャット",
  "desktop.palette.hit": "{name}、{count}件中{number}件目",
  "desktop.palette.key_choose": "選択",
  "desktop.palette.key_new": "作成",
  "desktop.palette.key_open": "開く",
  "desktop.palette.key_search": "メッセージを検索",
  "desktop.palette.kind_direct": "ダイレクト",
  "desktop.palette.members_words": "人 チーム 同僚 招待",
  "desktop.palette.models_words": "モデル キー API AI サーバー",
  "desktop.palette.new_placeholder": "エージェントと新しいトピックを始めるか、作成…",
  "desktop.palette.new_topic_with": "新しいトピック（{name}）",
  "desktop.palette.no_results": "「{query}」は見つかりませんでした",
  "desktop.palette.no_results_hint": "この名前のチャット、ページ、コマンドはありません。",
  "desktop.palette.placeholder": "チャットやページへ移動、またはコマンドを実行…",
  "desktop.palette.preferences_words": "テーマ ダーク ライト 外観 言語",
  "desktop.palette.scheduled_words": "スケジュール リマインダー タスク 予定",
  "desktop.palette.search_messages_for": "「{query}」をメッセージから検索",
  "desktop.palette.settings_words": "プロフィール アカウント",
  "desktop.palette.title": "コマンドパレット",
  "desktop.preview.back_to_thread": "スレッドに戻る",
  "desktop.preview.close": "プレビューを閉じる",
  "desktop.preview.copied": "コピーしました",
  "desktop.preview.copy_all": "すべてコピー",
  "desktop.preview.copy_failed": "コピーできませんでした",
  "desktop.preview.fallback_empty": "このファイルは空です。",
  "desktop.preview.fallback_missing": "このファイルは、このコンピューターにはもうありません。",
  "desktop.preview.fallback_title": "Orvane ではプレビューできません",
  "desktop.preview.fallback_too_large":
    "このファイルは大きすぎて Orvane でプレビューできません。デフォルトのアプリで開くか、コピーを保存してください。",
  "desktop.preview.fallback_unsupported":
    "このファイル形式はプレビューに対応していません。デフォルトのアプリで開くか、コピーを保存してください。",
  "desktop.preview.fallback_no_3d":
    "このコンピューターでは 3D を描画できません。デフォルトのアプリで開くか、コピーを保存してください。",
  "desktop.preview.forward": "転送…",
  "desktop.preview.load_outside": "読み込む",
  "desktop.preview.more_actions": "その他の操作",
  "desktop.preview.newer": "新しいバージョンがあります。",
  "desktop.preview.open_default_app": "デフォルトのアプリで開く",
  "desktop.preview.open_in_browser": "ブラウザで開く",
  "desktop.preview.outside":
    "このページはウェブ上のファイルを使います。読み込むと、ページを開いたことが提供元に伝わります。",
  "desktop.preview.refresh": "更新",
  "desktop.preview.run": "実行",
  "desktop.preview.save_as": "別名で保存…",
  "desktop.preview.show_newer": "表示",
  "desktop.preview.source": "ソース",
  "desktop.preview.unwrap_lines": "行の折り返しをオフにする",
  "desktop.preview.view_rendered": "表示結果を見る",
  "desktop.preview.view_source": "ソースを見る",
  "desktop.preview.wrap_lines": "行を折り返す",
  "desktop.quick_ask.answered": "{name} が返信しました。Enter で開きます。",
  "desktop.quick_ask.open": "開く",
  "desktop.quick_ask.placeholder": "{name} にすばやく質問（Enter で送信、Esc で隠す）…",
  "desktop.quick_ask.sent": "{name} に送信しました。返信を作成中…",
  "desktop.quick_ask.shortcut_hint": "どこからでも表示または非表示：{shortcut}",
  "desktop.schedule.at": "{hour, plural, other {{time}}}",
  "desktop.schedule.daily": "毎日 {time}",
  "desktop.schedule.hourly": "1時間ごと",
  "desktop.schedule.hours": "{hours}時間ごと",
  "desktop.schedule.minute": "1分ごと",
  "desktop.schedule.minutes": "{minutes}分ごと",
  "desktop.schedule.missed": "未実行：{when}",
  "desktop.schedule.month_end": "毎月末日 {time}",
  "desktop.schedule.monthly": "{count, plural, other {毎月{day}日}} {time}",
  "desktop.schedule.weekdays": "平日 {time}",
  "desktop.schedule.weekly": "毎週{day} {time}",
  "desktop.schedule.yearly": "毎年{date} {time}",
  "desktop.search.close": "検索を閉じる",
  "desktop.search.hint":
    "このコンピューターに保存されたメッセージを検索します。オフラインでも使えます。",
  "desktop.search.hit": "{sender}：{snippet}",
  "desktop.search.more": "最初の{count}件だけを表示しています。言葉を足すと絞り込めます。",
  "desktop.search.no_results": "一致するメッセージはありません",
  "desktop.search.prompt": "検索する言葉を入力してください。",
  "desktop.search.searching": "検索中…",
  "desktop.settings.all_shortcuts": "すべてのキーボードショートカットを表示",
  "desktop.settings.connectors_on_web":
    "現在、アカウントの接続はウェブ版の Orvane で行ってください。接続するとここに表示されます。",
  "desktop.settings.devices_unavailable":
    "ログイン中のデバイスを今は表示できません。ログインから 1 日経ったら、もう一度ログインすると表示されます。",
  "desktop.settings.language_restart_hint":
    "ファイル選択画面など、一部のシステムの文字は、次に Orvane を開いたときに切り替わります。",
  "desktop.settings.language_system": "システム",
  "desktop.settings.other_shortcuts_hint":
    "アプリのほかのショートカットはここでは変更できません。macOS では「システム設定」›「キーボード」›「キーボードショートカット」›「アプリのショートカット」で、メニュー項目名を使って変更してください。",
  "desktop.settings.quick_ask_change": "変更",
  "desktop.settings.quick_ask_conflict":
    "{keys} は別のアプリで使われているため、動作しません。別の組み合わせに変更してください。",
  "desktop.settings.quick_ask_hint":
    "どのアプリからでもフローティングウィンドウを表示して、エージェントにすばやく質問できます。",
  "desktop.settings.quick_ask_key":
    "Quick Ask のショートカット：クリックしてから新しい組み合わせを押してください",
  "desktop.settings.quick_ask_recording": "新しい組み合わせを押してください…",
  "desktop.settings.quick_ask_reserved":
    "{keys} はよく使われるショートカットです。別の組み合わせを試すか、esc を押して {current} のままにしてください。",
  "desktop.settings.quick_ask_taken":
    "{keys} は別のアプリで使われています。別の組み合わせを試すか、esc を押して {current} のままにしてください。",
  "desktop.settings.quick_ask_toggle": "Quick Ask のショートカットをオンにする",
  "desktop.settings.quick_ask_types_character":
    "{keys} を使うと、すべてのアプリでその文字を入力できなくなります。別の組み合わせを試すか、esc を押して {current} のままにしてください。",
  "desktop.settings.quick_ask_unavailable":
    "このデスクトップでは {keys} を Orvane に割り当てられません。ほかのアプリが使用中か、デスクトップがグローバルショートカットに対応していません。",
  "desktop.settings.shortcuts": "キーボードショートカット",
  "desktop.settings.theme_hint": "このコンピューターにのみ適用されます。",
  "desktop.setup.access_off":
    "このコンピューターへのアクセスがオフになっているため、エージェントは使用できません。",
  "desktop.setup.allow_control": "この Mac の操作を許可",
  "desktop.setup.connect": "この Mac を接続",
  "desktop.setup.connecting": "この Mac を接続中…",
  "desktop.setup.control_off":
    "この Mac は接続されていますが、エージェントによる操作はまだ許可されていません。",
  "desktop.setup.hint_computer":
    "Mac のアプリとファイルが必要です。この Mac をこのスペースに接続してください。承認されていない操作は、先に確認を求めます。",
  "desktop.setup.hint_files":
    "コンピューターのファイルとプログラムが必要です。このスペースに接続してください。承認されていない操作は、先に確認を求めます。",
  "desktop.setup.host_unavailable": "この Mac の Orvane Host が応答しません。",
  "desktop.setup.open_settings": "システム設定を開く",
  "desktop.setup.permissions_missing": "システム設定でまだ許可が必要です：{items}",
  "desktop.setup.reconnect": "再接続",
  "desktop.setup.this_mac": "この Mac",
  "desktop.shell.left_words":
    "送信されなかった文章があります。その会話を開けなくなっていたためです。",
  "desktop.shell.left_words_action": "文章を見る",
  "desktop.shell.left_words_hint":
    "このコンピューターにだけ残っています。必要な部分をコピーしてから削除してください。",
  "desktop.shell.no_space":
    "{host} で参加しているスペースはもうありません。戻るには、新しい招待リンクを開いてください。",
  "desktop.shell.offline":
    "オフラインです。このコンピューターに保存されたメッセージと下書きは読めます。",
  "desktop.shell.reauth_action": "もう一度ログイン",
  "desktop.shell.reauth_message":
    "ログインの期限が切れました。続けるにはもう一度ログインしてください。未送信のメッセージは残ります。",
  "desktop.shell.reauth_service":
    "{host} でのログインの期限が切れました。お使いの別のコンピューターの「設定 → セキュリティ」でログイン用リンクを作成するか、サービスの管理者にもらってください。未送信のメッセージは残ります。",
  "desktop.shell.service_newer":
    "{host} の Orvane はより新しいバージョンです。続けるにはこのアプリを更新してください。",
  "desktop.shell.service_older":
    "{host} の Orvane は古いバージョンです。続けるには、先にそちらの更新が必要です。",
  "desktop.shell.service_unclear":
    "{host} から意味の通らない応答が届いています。Orvane は 30 秒ごとに再試行し、書いた内容はそれまで保管します。",
  "desktop.shell.service_untrusted":
    "{host} の証明書は期限が切れているか、このコンピューターで信頼されていません。サービスの管理者に問い合わせてください。Orvane は 30 秒ごとに再試行し、書いた内容はそれまで保管します。",
  "desktop.shell.store_emptied":
    "データファイルからメッセージを読み取れませんでした。アカウント、ワークスペース、チームメイトは残っています。元のファイルは {path} に残してあります",
  "desktop.shell.store_repaired":
    "データの一部が壊れていたため、修復しました。失われたメッセージ：{messages}。壊れたファイルは {path} に残してあります",
  "desktop.shell.update_available": "Orvane {version} を利用できます。クリックして新機能を見る。",
  "desktop.shell.update_downloading": "アップデートをダウンロード中… {percent}%",
  "desktop.shell.update_failed":
    "アップデートできませんでした。クリックしてもう一度お試しください。",
  "desktop.shortcuts.back_forward": "戻る / 進む",
  "desktop.shortcuts.command_palette": "クイックジャンプ",
  "desktop.shortcuts.customize_hint":
    "キーを変更するには：「システム設定」›「キーボード」›「キーボードショートカット」›「アプリのショートカット」でメニュー項目名を指定",
  "desktop.shortcuts.description":
    "アプリのショートカットはメニューバーにもあり、「ヘルプ」メニューから検索できます。",
  "desktop.shortcuts.enter_list": "メッセージへ移動",
  "desktop.shortcuts.find_in_conversation": "会話内を検索",
  "desktop.shortcuts.group_common": "基本",
  "desktop.shortcuts.group_composer": "入力欄",
  "desktop.shortcuts.group_global": "いつでも（アプリがバックグラウンドでも）",
  "desktop.shortcuts.group_message": "メッセージを選択中",
  "desktop.shortcuts.group_switch": "切り替え",
  "desktop.shortcuts.mention": "@ の相手を選ぶ",
  "desktop.shortcuts.mention_skip": "メンションを越えて移動",
  "desktop.shortcuts.message_back": "入力欄に戻る",
  "desktop.shortcuts.message_copy": "メッセージ全体をコピー",
  "desktop.shortcuts.message_enter": "メッセージの中に入る",
  "desktop.shortcuts.message_move": "前 / 次のメッセージ",
  "desktop.shortcuts.message_quote": "引用",
  "desktop.shortcuts.message_react": "リアクションを追加",
  "desktop.shortcuts.message_reply": "返信",
  "desktop.shortcuts.message_thread": "スレッドで返信",
  "desktop.shortcuts.new": "新規",
  "desktop.shortcuts.new_line": "改行",
  "desktop.shortcuts.previous_next_conversation": "前 / 次の会話",
  "desktop.shortcuts.quick_ask": "Quick Ask を表示または隠す",
  "desktop.shortcuts.search_messages": "すべてのメッセージを検索",
  "desktop.shortcuts.send": "送信",
  "desktop.shortcuts.switch_space": "スペースを切り替え",
  "desktop.shortcuts.title": "キーボードショートカット",
  "desktop.sign.continue_browser": "ブラウザでログイン",
  "desktop.sign.copy_address": "アドレスをコピー",
  "desktop.sign.signed_out_of":
    "別のコンピューターからの操作で、{host} からログアウトしました。戻るには、下にログイン用リンクを入力してください。",
  "desktop.sign.try_again": "もう一度試す",
  "desktop.sign.waiting_body":
    "ログインページがブラウザで開きます。このウィンドウの後ろにあるかもしれません。開かない場合は、アドレスをコピーしてこのコンピューターのブラウザに貼り付けてください。",
  "desktop.sign.waiting_title": "ブラウザで続けてください",
  "desktop.sign.signs_in": "これは招待ではなく、{email} としてログインするリンクです。",
  "desktop.sign.whose_service":
    "{host} に移動します。そこに書いた内容は、運営者が読むことができます。",
  "desktop.startup.changing_body": "数分かかることがあります。Orvane を終了せずにお待ちください。",
  "desktop.startup.changing_title": "データを準備しています…",
  "desktop.startup.disk_full":
    "ディスクがいっぱいです。空きを作ってから、Orvane を開き直してください。",
  "desktop.startup.failed_body":
    "アプリの一部を読み込めませんでした。Orvane を再インストールしてください。",
  "desktop.startup.failed_title": "Orvane を起動できません",
  "desktop.startup.in_use": "Orvane はすでにこのフォルダーを使用しています：{path}",
  "desktop.startup.newer_data":
    "データは新しいバージョンの Orvane で使われていました。開くには Orvane をアップデートしてください。",
  "desktop.startup.no_browser": "Chromium が起動しませんでした。Chromium のメッセージ：{reason}",
  "desktop.startup.not_writable":
    "Orvane は {path} に書き込めません。このフォルダーへのアクセス権を得てから、Orvane を開き直してください。",
  "desktop.startup.repairing_body":
    "データが壊れていたため、まだ読み取れるものをすべて移しています。数分かかることがあります。Orvane を終了せずにお待ちください。",
  "desktop.startup.repairing_title": "データを修復しています…",
  "desktop.startup.stopped_body":
    "エラーで続けて 2 回停止しました。書いた内容は保存されています。Orvane を開き直してください。",
  "desktop.startup.stopped_title": "Orvane を終了しなければなりませんでした",
  "desktop.state.done_hint": "未読のアクティビティや保留中の承認はありません。",
  "desktop.state.done_title": "すべて確認済み",
  "desktop.state.empty_hint":
    "エージェントを選ぶかグループチャットを始めて、一緒に作業しましょう。",
  "desktop.state.empty_title": "メッセージはまだありません",
  "desktop.state.failed_hint":
    "しばらくしてからもう一度お試しください。このコンピューターに保存済みの内容には影響しません。",
  "desktop.state.failed_title": "読み込み中に問題が発生しました",
  "desktop.state.gone_hint":
    "会話、エージェント、またはリンクはアーカイブまたは削除された可能性があります。",
  "desktop.state.gone_title": "この内容はもう存在しないか、アクセスできません",
  "desktop.state.no_results_hint":
    "検索されるのは、このコンピューターに保存された会話とメッセージだけです。別のキーワードをお試しください。",
  "desktop.state.no_results_title": "一致するものはありません",
  "desktop.state.offline_hint": "ネットワーク接続を確認してもう一度お試しください。",
  "desktop.state.offline_title": "ネットワークに接続できません",
  "desktop.tray.computer_settings": "ローカルコンピューターの設定…",
  "desktop.tray.open": "Orvane を開く",
  "desktop.tray.space_status": "{workspace}：{state}",
  "desktop.tray.state_connecting": "接続中…",
  "desktop.tray.state_error": "接続できません",
  "desktop.tray.state_linked": "接続済み",
  "desktop.turn_error.agent_gone": "このエージェントはもうここにいないため、回答を中止しました。",
  "desktop.turn_error.asker_gone":
    "これを頼んだ人はもうここに参加していないため、回答を中止しました。",
  "desktop.turn_error.computer_gone":
    "このエージェントが使っていたコンピューターは、接続が解除されました。プロフィールでコンピューターを選んでください。",
  "desktop.turn_error.maybe_done":
    "途中で中断されましたが、すでに行われた可能性があります。もう一度試す前に確認してください。",
  "desktop.turn_error.model_cut_short":
    "回答が長くなりすぎて途中で切れました。続きを頼むと、ここから再開します。",
  "desktop.turn_error.model_endless":
    "回答が終わりませんでした。一度に頼む量を減らすか、このエージェントのプロフィールで別のモデルを選んでください。",
  "desktop.turn_error.model_failed":
    "回答が終わる前に、モデルのサーバーでエラーが起きました。もう一度試すか、このエージェントのプロフィールで別のモデルを選んでください。",
  "desktop.turn_error.model_key_refused":
    "モデルのサーバーがキーを受け付けません。モデルを接続した人が、別のキーで接続し直せます。",
  "desktop.turn_error.model_missing":
    "このエージェントのモデルは、もうありません。プロフィールで別のモデルを選んでください。",
  "desktop.turn_error.model_offline":
    "ネットワークがないため、モデルにつながりません。つながったら、もう一度お試しください。",
  "desktop.turn_error.model_refused":
    "モデルのサーバーがこの質問を受け付けませんでした。聞き方を変えるか、このエージェントのプロフィールで別のモデルを選んでください。",
  "desktop.turn_error.model_resting":
    "モデルの利用上限に達しました。再び応答するまで数時間かかることがあります。",
  "desktop.turn_error.model_silent": "モデルから応答がなくなったため、回答を止めました。",
  "desktop.turn_error.model_unreachable":
    "モデルが応答しません。オフラインか、モデルのプログラムやサーバーが動いていないのかもしれません。",
  "desktop.turn_error.model_used_up":
    "モデルのサービスの残高がありません。サービス側でチャージするか、別のキーでモデルを接続してください。",
  "desktop.turn_error.unanswered": "実行されていません。確認がなかったためです。",
  "desktop.turn_error.unsaid":
    "行った作業は完了しています。その後中断されたため、結びの言葉がありません。",
  "desktop.ui.resize_hint": "ドラッグでサイズを変更、ダブルクリックで元に戻します。",
  "desktop.ui.select_placeholder": "選択…",
  "desktop.unsaved.body": "まだ保存されていません。",
  "desktop.unsaved.discard": "破棄",
  "desktop.unsaved.keep": "入力を続ける",
  "desktop.unsaved.title": "入力した内容を破棄しますか？",
  "desktop.update.all_changelog": "すべての更新履歴",
  "desktop.update.card_fallback": "ダウンロードが済みました。再起動の前に新機能を確認できます。",
  "desktop.update.card_title": "Orvane {version} の準備ができました",
  "desktop.update.default_note": "パフォーマンスの改善と不具合の修正を含みます。",
  "desktop.update.download_in_background": "バックグラウンドでダウンロード",
  "desktop.update.downloading_hint":
    "このウィンドウを閉じて作業を続けられます。準備ができたらお知らせします。",
  "desktop.update.feed_expired":
    "有効なアップデート情報が長い間届いていません。新しいバージョンが妨げられている可能性があります。このコンピューターの日付を確認するか、開発元から最新版を入手してください。",
  "desktop.update.later": "あとで",
  "desktop.update.no_feed":
    "このコピーは自動でアップデートを確認しません。新しいバージョンは入手元から入手してください。",
  "desktop.update.overlay_body":
    "アプリの署名を確認し、ファイルを置き換えています。通常 20〜50 秒で終わり、Orvane が自動的に開きます。手動で開かないでください。",
  "desktop.update.overlay_close": "隠す",
  "desktop.update.overlay_stalled_body":
    "インストールは終了したか、自動で再起動できませんでした。下のボタンで Orvane を開いてください。",
  "desktop.update.overlay_title": "Orvane {version} にアップデート中",
  "desktop.update.ready_hint":
    "インストールの準備ができました。会話、下書き、接続済みのコンピューターはそのまま残ります。",
  "desktop.update.restart_later": "あとで再起動",
  "desktop.update.restart_now": "再起動してアップデート",
  "desktop.update.stale_hint":
    "このアップデートは数日前から準備できています。都合のよいときに再起動してください。しない場合は、次に Orvane を完全に終了したときに自動でインストールされます。",
  "desktop.update.update_now": "今すぐアップデート",
  "desktop.update.whats_new": "新機能",
  "desktop.voice.listening": "聞き取り中…",
  "desktop.voice.no_microphone":
    "マイクが見つかりません。マイクを接続するか、このまま入力を続けてください。",
  "desktop.voice.open_settings": "システム設定を開く",
  "desktop.voice.permission_denied":
    "マイクへのアクセスが拒否されました。システム設定で許可するか、そのまま入力を続けてください。",
  "desktop.voice.try_again": "もう一度試す",
  "desktop.workspace.delete_body":
    "ここで人とエージェントが書いたすべてのものが、エージェントとその記憶、スケジュールタスクも含めて、あなただけでなくここの全メンバーから失われます。元に戻せません。",
};
