/*
 * Supplies the Portuguese wording for the desktop app as one constant table from message key to
 * text, with no logic of its own. The import is type-only, so it is erased at compile time and
 * loads nothing from the English module at run time; it only lets the compiler check this table
 * against the shape declared there. Many values are templates rather than finished sentences:
 * names in braces mark where text is put in, and two schedule entries choose their wording by
 * number. Filling them in is left to whoever reads the table, so keys and brace names must stay as
 * they are while the words around them may change.
 */
import type { DesktopTranslation } from "./en.ts";

export const portuguese: DesktopTranslation = {
  "desktop.about.changelog": "Novidades",
  "desktop.about.check_failed": "Não foi possível procurar atualizações.",
  "desktop.about.check_updates": "Procurar atualizações",
  "desktop.about.checking": "A procurar atualizações…",
  "desktop.about.current_tag": "Atual",
  "desktop.about.install_update": "Reiniciar para atualizar ({version})",
  "desktop.about.new_tag": "Nova",
  "desktop.about.new_version": "Orvane {version} está disponível",
  "desktop.about.retry": "Tentar novamente",
  "desktop.about.title": "Sobre e atualizações",
  "desktop.about.up_to_date": "O Orvane está atualizado.",
  "desktop.about.update_failed": "A atualização falhou.",
  "desktop.about.version": "Versão {version}",
  "desktop.account.delete_body":
    "Você sairá da conta. Sua conta, suas conversas com agentes e suas contas conectadas são eliminadas na hora e não podem ser recuperadas. As mensagens que você enviou em espaços compartilhados permanecem lá. Um grupo privado em que só resta você, mas em que outras pessoas também escreveram, passa para quem é dono do espaço, com todas as mensagens.",
  "desktop.account.delete_hint":
    "Encerra sua conta Orvane e sai dela. Os dados são eliminados na hora.",
  "desktop.accounts.here": "Neste computador",
  "desktop.accounts.join": "Entrar em outro espaço…",
  "desktop.accounts.join_body":
    "Cole o convite que você recebeu. Sem ele, você entra neste computador com outro nome.",
  "desktop.accounts.join_title": "Entrar em outro espaço",
  "desktop.accounts.link_hint":
    "Um link abre sua conta lá, uma única vez e em até uma semana. Quem tiver o link consegue entrar, então não o compartilhe. Um novo substitui o anterior.",
  "desktop.accounts.link_make": "Criar link",
  "desktop.accounts.link_title": "Entrar em outro computador",
  "desktop.accounts.other_title": "Esta conversa é da sua conta {name}",
  "desktop.accounts.sign_out_body": "Até você voltar, nada de lá chega a você.",
  "desktop.accounts.sign_out_forgotten":
    "O que você viu lá é excluído deste computador. Para voltar, você precisa de um link de acesso: crie um antes em Configurações → Segurança ou peça a quem administra o serviço.",
  "desktop.accounts.sign_out_keep": "Guardar neste computador o caminho de volta",
  "desktop.accounts.sign_out_kept":
    "Sua conta espera na página de entrada, com tudo o que você escreveu: um clique a abre. Qualquer pessoa que use este computador pode fazer isso, então não a guarde em um que não seja seu.",
  "desktop.accounts.sign_out_title": "Sair de {place}?",
  "desktop.accounts.sign_out_unsent":
    "Parte do que você escreveu não foi enviada. Se você sair, ela será excluída deste computador.",
  "desktop.accounts.sign_out_waits":
    "Parte do que você escreveu não foi enviada. Ela espera neste computador até você voltar.",
  "desktop.accounts.signed_out": "Sessão encerrada",
  "desktop.accounts.switch": "Mudar para esta conta",
  "desktop.agent.delete_log_body": "O agente esquecerá para sempre o que está nele.",
  "desktop.agent.file_changed":
    "Este arquivo mudou desde que você começou. Ao salvar, o que ele diz agora será substituído.",
  "desktop.agents.archive_hint":
    "Um agente arquivado não responde a ninguém. Os dados ficam guardados, e você pode restaurá-lo.",
  "desktop.agents.default_level": "Padrão",
  "desktop.agents.most_made":
    "Você já criou todos os agentes que uma pessoa pode ter aqui. Arquive um para adicionar outro.",
  "desktop.agents.restore_hint": "Restaure este agente, e ele volta a responder.",
  "desktop.agents.until_a_model":
    "Isto passa a valer quando um modelo responder. Até lá, as respostas são escritas de antemão.",
  "desktop.artifact.rerun": "Executar novamente",
  "desktop.artifact.stopped":
    "Este arquivo usou memória demais ou parou de responder e por isso foi interrompido.",
  "desktop.bootstrap.kernel_unreachable":
    "Não foi possível conectar ao núcleo do Orvane. Reinstale o Orvane ou fale com o suporte.",
  "desktop.card.stopped":
    "Este conteúdo usou memória demais ou parou de responder e, por isso, foi interrompido.",
  "desktop.guest.interrupts": "Este conteúdo ficava atrapalhando você e por isso foi interrompido.",
  "desktop.card.timeline_current": "Em curso",
  "desktop.card.timeline_done": "Feito",
  "desktop.card.timeline_upcoming": "Por fazer",
  "desktop.card.tool_server": "servidor de ferramentas",
  "desktop.card.unsupported_body":
    "Esta versão ainda não mostra este cartão. Resolva em orvane.app no navegador, ou atualize o aplicativo e veja de novo.",
  "desktop.card.unsupported_title": "Resolva na web",
  "desktop.chat.agent_writing": "A escrever uma resposta…",
  "desktop.chat.search": "Pesquisar mensagens",
  "desktop.chat.unsent_banner": "Algumas mensagens não foram enviadas",
  "desktop.composer.attachment_ready": "Pronto para enviar",
  "desktop.composer.back_here": "voltar aqui",
  "desktop.composer.cancel_reply": "Cancelar resposta",
  "desktop.composer.jump_to_message": "Ir para a mensagem original",
  "desktop.composer.mention_all_hint": "Avisar todos deste grupo",
  "desktop.composer.mention_button": "Mencionar (@)",
  "desktop.composer.mention_menu": "Mencionar um agente ou membro",
  "desktop.composer.pasted_badge": "PASTED",
  "desktop.composer.preview_file": "Visualizar {name}",
  "desktop.composer.remove_quote": "Remover citação",
  "desktop.composer.replying_to": "A responder a {name}:",
  "desktop.composer.speech_language_current": "Idioma de reconhecimento: {language}",
  "desktop.computer.badge": "Este Mac",
  "desktop.computer.computer_use_hint":
    "Precisa das permissões de Acessibilidade e Gravação de Tela.",
  "desktop.computer.computer_use_title": "Permitir o uso do computador",
  "desktop.computer.confirm_connect": "Conectar este computador",
  "desktop.computer.connect": "Conectar este computador",
  "desktop.computer.connect_hint":
    "Permite que os agentes dos seus espaços trabalhem neste computador.",
  "desktop.computer.connect_title": "Conectar este espaço",
  "desktop.computer.controlling": "{operator} está a usar {app}",
  "desktop.computer.description":
    "Depois de entrar no Orvane para desktop, os agentes na nuvem podem acessar seu computador em todos os espaços.",
  "desktop.computer.disconnect": "Desconectar este computador",
  "desktop.computer.host_unavailable":
    "O Orvane Host não está a responder. Tente de novo em instantes.",
  "desktop.computer.in_use":
    "Reatribua os agentes do Orvane deste computador antes de desconectá-lo.",
  "desktop.computer.keep_awake_ac_hint":
    "Tarefas e comandos ativos já impedem o repouso. Ative para manter o computador acordado na tomada, mesmo ocioso e bloqueado, para acesso remoto.",
  "desktop.computer.keep_awake_ac_title": "Manter acordado com o adaptador de energia",
  "desktop.computer.linked": "Conectado",
  "desktop.computer.not_linked": "Não conectado",
  "desktop.computer.permission_accessibility": "Acessibilidade",
  "desktop.computer.permission_granted": "Permitido",
  "desktop.computer.permission_open": "Ativar nos Ajustes do Sistema",
  "desktop.computer.permission_screen_recording": "Gravação de Tela",
  "desktop.computer.permissions_title": "Permissões do sistema",
  "desktop.computer.power_title": "Energia e repouso",
  "desktop.computer.risky_command": "Inclui eliminação de arquivos ou privilégios elevados",
  "desktop.computer.space_connect_hint":
    "Conecte este computador para hospedar agentes locais como Claude Code ou Codex neste espaço.",
  "desktop.computer.stop_hint":
    "Para parar, clique em Parar no painel do Orvane Host, no canto inferior direito da tela",
  "desktop.computer.title": "Este computador",
  "desktop.computer.unconfirmed": "Ainda não confirmado",
  "desktop.conversation.agent_info": "Sobre este agente",
  "desktop.conversation.details": "Detalhes",
  "desktop.conversation.empty_hint":
    "Digite uma mensagem, solte arquivos ou use a entrada por voz.",
  "desktop.conversation.empty_hint_typed": "Digite uma mensagem ou solte arquivos.",
  "desktop.conversation.empty_title": "Comece uma conversa com {name}",
  "desktop.conversation.files_go":
    "Os arquivos também são eliminados. Antes, salve os que você ainda for usar.",
  "desktop.conversation.render_failed": "Esta conversa teve um problema.",
  "desktop.conversation.search_placeholder": "Pesquisar nesta conversa",
  "desktop.conversation.select": "Selecione uma conversa",
  "desktop.conversation.stop": "Parar",
  "desktop.conversation.waiting_for_answer": "À espera da sua resposta",
  "desktop.conversation.waiting_for_decision": "À espera da sua decisão no cartão acima",
  "desktop.conversation.waiting_for_person": "À espera da resposta de {name}",
  "desktop.conversation.waiting_in_group": "À espera de uma resposta",
  "desktop.conversation.step_failed": "Falhou",
  "desktop.conversation.step_stopped": "Parado",
  "desktop.credits.free_daily_hit": "Os créditos grátis de hoje acabaram.",
  "desktop.credits.member_budget_hit": "Você usou seus créditos mensais neste espaço.",
  "desktop.credits.member_budget_low": "Seus créditos mensais neste espaço estão a acabar.",
  "desktop.credits.past_due":
    "O último pagamento falhou. Atualize a forma de pagamento para continuar.",
  "desktop.credits.stop_hint":
    "Consiga mais créditos ou mude para um plano superior e clique em Continuar para retomar a tarefa do agente.",
  "desktop.credits.stop_hint_named":
    "Consiga mais créditos ou mude para um plano superior e clique em Continuar para {name} terminar a tarefa atual.",
  "desktop.credits.stop_resumed": "Há créditos de novo. O agente continua.",
  "desktop.credits.stop_title": "Os créditos acabaram. O agente pausou a resposta",
  "desktop.credits.trial_ending": "Seu teste termina em breve.",
  "desktop.credits.upgrade_pro": "Mudar para o Pro",
  "desktop.credits.workspace_depleted": "Este espaço não tem mais créditos.",
  "desktop.credits.workspace_low": "Os créditos deste espaço estão a acabar.",
  "desktop.diagnostics.crash_account": "Continuar como {name} ({place})",
  "desktop.diagnostics.crash_body":
    "Esta janela teve um erro inesperado. Recarregue para continuar.",
  "desktop.diagnostics.crash_sign_out": "Sair de {place}",
  "desktop.diagnostics.crash_title": "Algo deu errado",
  "desktop.diagnostics.export_failed_body": "Não foi possível gravar o arquivo. Tente outro local.",
  "desktop.diagnostics.export_failed_title": "Não foi possível exportar o diagnóstico",
  "desktop.diagnostics.reload": "Recarregar",
  "desktop.diagnostics.save_title": "Exportar diagnóstico",
  "desktop.error.account_changed": "Sua conta mudou. Tente de novo.",
  "desktop.error.already_run":
    "Esta tarefa já foi executada todas as vezes previstas. Escolha “Executar agora” para repeti-la.",
  "desktop.error.already_running":
    "Esta tarefa já está em andamento ou espera sua resposta na conversa dela.",
  "desktop.error.disk_full": "O disco está cheio. Libere espaço e tente de novo.",
  "desktop.error.file_lost":
    "Um dos arquivos se perdeu antes do envio. Copie o texto, exclua esta mensagem e anexe o arquivo de novo.",
  "desktop.error.file_unreadable":
    "Um arquivo não pode mais ser lido. Coloque-o de volta no lugar ou escolha-o de novo.",
  "desktop.error.generic": "Algo deu errado. Tente de novo.",
  "desktop.error.offline": "Não foi possível conectar. Verifique a rede e tente de novo.",
  "desktop.error.reauth_required": "Sua sessão expirou. Entre novamente.",
  "desktop.error.sent_elsewhere":
    "Você enviou outro texto no lugar deste em outro computador. Tente de novo para enviar este também ou exclua esta mensagem.",
  "desktop.error.service_full": "O serviço ficou sem espaço. Avise quem o administra.",
  "desktop.error.signed_out": "Você saiu da conta. Entre novamente.",
  "desktop.error.timeout": "Demorou demais. Tente de novo.",
  "desktop.error.too_many_requests":
    "Ainda há coisas demais que você pediu em espera. Tente de novo quando parte delas terminar.",
  "desktop.forward.description":
    "Escolha uma conversa para adicionar “{name}” à caixa de mensagem.",
  "desktop.forward.search_placeholder": "Pesquisar agentes, grupos ou membros…",
  "desktop.forward.sent_to_composer": "Adicionado à caixa de mensagem de {target}",
  "desktop.forward.title": "Encaminhar para uma conversa",
  "desktop.group.last_body":
    "Você é a última pessoa deste grupo. Se sair, ninguém poderá abri-lo; por isso, ele será eliminado com todas as mensagens.",
  "desktop.group.last_title": "Eliminar “{name}”?",
  "desktop.group.leave_body":
    "Você não poderá mais ler este grupo. Para voltar, alguém do grupo precisa adicionar você.",
  "desktop.group.leave_title": "Sair de “{name}”?",
  "desktop.host_confirm.cancel": "Cancelar",
  "desktop.host_confirm.computer_use": "Permitir também o uso do computador",
  "desktop.host_confirm.confirm": "Confirmar",
  "desktop.host_confirm.confirm_detail":
    "Este computador já está conectado a este espaço, talvez por uma configuração anterior. Confirme para o Orvane gerenciar a conexão e reconectar automaticamente se ela cair; ações não aprovadas pedirão sua confirmação antes.\n\nSe você cancelar, ele continua conectado. Para desconectar, vá a Configurações › Computadores locais.",
  "desktop.host_confirm.confirm_message":
    "Confirmar a conexão deste computador com “{workspace}” em {site}?",
  "desktop.host_confirm.connect": "Conectar",
  "desktop.host_confirm.detail":
    "Depois de conectado, os agentes podem ajudar com arquivos e aplicativos deste Mac quando você pedir.\n\nAções não aprovadas pedirão sua confirmação antes. Desconecte quando quiser em Configurações › Computadores locais.",
  "desktop.host_confirm.detail_here":
    "Depois de conectado, os agentes podem trabalhar com arquivos e executar programas neste computador quando você pedir. Cada agente tem uma pasta própria, dentro de “Orvane” na sua pasta pessoal.\n\nAções não aprovadas pedirão sua confirmação antes. Desconecte quando quiser em Configurações › Computadores do espaço.",
  "desktop.host_confirm.detail_shared":
    "Depois de conectado, você pode levar agentes deste computador para esse espaço. Eles trabalham aqui, cada um em sua própria pasta, para você e para os membros dos grupos em que você os colocar. Os agentes desse espaço também podem pedir para ler e alterar arquivos e executar comandos aqui, quando você conversa a sós com eles.\n\nTodos perguntam a você neste computador antes de agir, e ninguém mais pode responder por você. Os arquivos ficam aqui, a menos que sejam enviados. Desconecte quando quiser em Configurações › Computadores do espaço.",
  "desktop.host_confirm.message": "Conectar este computador a “{workspace}” em {site}?",
  "desktop.host_confirm.message_here": "Conectar este computador a “{workspace}”?",
  "desktop.host_confirm.title": "Conectar este computador",
  "desktop.identity.copy_id": "Copiar ID",
  "desktop.identity.guest": "Convidado",
  "desktop.inbox.all_read": "Nenhuma atividade não lida",
  "desktop.inbox.draft_prefix": "Rascunho: ",
  "desktop.inbox.open_new_window": "Abrir em nova janela",
  "desktop.invite.expired": "Este convite expirou.",
  "desktop.invite.local_hint":
    "O link funciona apenas neste computador: {workspace} fica guardado aqui, não em um servidor.",
  "desktop.invite.revoked": "Este convite foi revogado.",
  "desktop.invite.used_up": "Todas as pessoas permitidas por este convite já entraram.",
  "desktop.legacy.replaced_body":
    "A nova versão a substituiu e trouxe sua sessão, seus computadores locais e seus ajustes. Se precisar, você pode recuperá-la do Lixo.",
  "desktop.legacy.replaced_title": "A versão antiga do Orvane foi movida para o Lixo",
  "desktop.link.opened_behind": "A página abre no seu navegador, talvez atrás desta janela.",
  "desktop.link.question": "Abrir {site} no navegador?",
  "desktop.markdown.code_save": "Guardar código",
  "desktop.markdown.diagram": "Diagrama",
  "desktop.markdown.diagram_failed": "Não foi possível desenhar este diagrama.",
  "desktop.markdown.diagram_streaming": "A desenhar o diagrama…",
  "desktop.markdown.full_screen": "Tela cheia",
  "desktop.markdown.table_save": "Guardar tabela",
  "desktop.media.copy": "Copiar",
  "desktop.media.download": "Baixar",
  "desktop.media.forward": "Encaminhar",
  "desktop.media.image_failed": "Não foi possível carregar a imagem",
  "desktop.media.next": "Próximo",
  "desktop.media.original_loaded": "Original",
  "desktop.media.pause": "Pausar",
  "desktop.media.play": "Reproduzir",
  "desktop.media.previous": "Anterior",
  "desktop.media.retry": "Clique para tentar de novo",
  "desktop.media.seek": "Buscar posição",
  "desktop.media.show_outside": "Mostrar imagem de {host}",
  "desktop.media.speed": "Velocidade de reprodução",
  "desktop.media.view_original": "Ver original",
  "desktop.media.view_original_sized": "Ver original ({size})",
  "desktop.media.viewer_label": "Visualizador de mídia",
  "desktop.members.privacy_hint":
    "Os membros compartilham os agentes deste espaço: todos aqui podem falar com eles e ver o que lembram. O que você e um agente escrevem só entre vocês, nenhum outro membro pode ler.",
  "desktop.menu.about": "Sobre o {name}",
  "desktop.menu.actual_size": "Tamanho real",
  "desktop.menu.add_to_dictionary": "Adicionar ao dicionário",
  "desktop.menu.back": "Voltar",
  "desktop.menu.bring_all_to_front": "Trazer tudo para a frente",
  "desktop.menu.check_updates": "Procurar atualizações…",
  "desktop.menu.close_window": "Fechar janela",
  "desktop.menu.command_palette": "Paleta de comandos…",
  "desktop.menu.copy": "Copiar",
  "desktop.menu.copy_image": "Copiar imagem",
  "desktop.menu.copy_link": "Copiar link",
  "desktop.menu.cut": "Recortar",
  "desktop.menu.edit": "Editar",
  "desktop.menu.export_diagnostics": "Exportar diagnóstico…",
  "desktop.menu.file": "Arquivo",
  "desktop.menu.find": "Pesquisar",
  "desktop.menu.find_in_conversation": "Pesquisar na conversa…",
  "desktop.menu.find_next": "Pesquisar próximo",
  "desktop.menu.find_previous": "Pesquisar anterior",
  "desktop.menu.force_reload": "Forçar recarga",
  "desktop.menu.forward": "Avançar",
  "desktop.menu.go": "Ir",
  "desktop.menu.help": "Ajuda",
  "desktop.menu.hide": "Ocultar {name}",
  "desktop.menu.hide_others": "Ocultar outros",
  "desktop.menu.look_up": "Pesquisar “{text}”",
  "desktop.menu.minimize": "Minimizar",
  "desktop.menu.new": "Novo…",
  "desktop.menu.next_conversation": "Próxima conversa",
  "desktop.menu.next_unread": "Próxima conversa não lida",
  "desktop.menu.no_guesses": "Nenhuma sugestão encontrada",
  "desktop.menu.paste": "Colar",
  "desktop.menu.paste_match_style": "Colar e manter o estilo",
  "desktop.menu.previous_conversation": "Conversa anterior",
  "desktop.menu.previous_unread": "Conversa anterior não lida",
  "desktop.menu.quick_ask": "Quick Ask",
  "desktop.menu.quit": "Encerrar {name}",
  "desktop.menu.redo": "Refazer",
  "desktop.menu.reload": "Recarregar",
  "desktop.menu.search_messages": "Pesquisar em todas as mensagens…",
  "desktop.menu.select_all": "Selecionar tudo",
  "desktop.menu.services": "Serviços",
  "desktop.menu.settings": "Configurações…",
  "desktop.menu.show_all": "Mostrar tudo",
  "desktop.menu.toggle_full_screen": "Alternar tela cheia",
  "desktop.menu.toggle_sidebar": "Mostrar ou ocultar a lista de conversas",
  "desktop.menu.undo": "Desfazer",
  "desktop.menu.view": "Visualizar",
  "desktop.menu.website": "Site do Orvane",
  "desktop.menu.window": "Janela",
  "desktop.menu.zoom": "Zoom",
  "desktop.menu.zoom_in": "Ampliar",
  "desktop.menu.zoom_out": "Reduzir",
  "desktop.message.actions": "Ações da mensagem",
  "desktop.message.agent_writing_named": "{name} está a preparar uma resposta…",
  "desktop.message.attachment_3d": "Modelo 3D · {size}",
  "desktop.message.attachment_svg": "Imagem vetorial · {size}",
  "desktop.message.attachment_web": "Página web interativa · {size}",
  "desktop.message.copy": "Copiar",
  "desktop.message.going": "Indo para a mensagem…",
  "desktop.message.list": "Mensagens",
  "desktop.message.open_thread": "Responder no tópico",
  "desktop.message.open_thread_window": "Abrir tópico em nova janela",
  "desktop.message.quote": "Citar",
  "desktop.message.react": "Adicionar reação",
  "desktop.message.render_failed": "Não foi possível mostrar este conteúdo.",
  "desktop.message.reply": "Responder",
  "desktop.message.reveal_in_finder": "Mostrar no Finder",
  "desktop.message.reveal_in_folder": "Mostrar na pasta",
  "desktop.message.row": "{name}: {text}",
  "desktop.message.file": "Arquivo: {name}",
  "desktop.message.sending": "A enviar",
  "desktop.message.waiting": "Espera até o serviço ter espaço",
  "desktop.models.at_service":
    "Quem cuida do serviço deste espaço pode dar um modelo ou uma nova chave aos agentes: em models.json, na pasta do serviço.",
  "desktop.models.found": "Os agentes pensam com {model}.",
  "desktop.models.lend": "Conectar um modelo",
  "desktop.models.missing":
    "Nenhum modelo encontrado. Conecte um ou abra um programa de modelos neste computador.",
  "desktop.models.scripted": "Respostas escritas",
  "desktop.models.title": "Um modelo para os agentes",
  "desktop.models.trouble_empty":
    "{server} responde, mas não lista nenhum modelo. Confira o endereço: muitos terminam em /v1.",
  "desktop.models.trouble_insecure":
    "{server} fica de fora: além deste computador, os endereços precisam começar com https://.",
  "desktop.models.trouble_no_address":
    "{server} não tem um endereço válido. Ele deve se parecer com https://models.example/v1.",
  "desktop.models.trouble_refused_key": "{server} não aceita a chave. Conecte de novo com outra.",
  "desktop.models.trouble_unreachable":
    "{server} não responde. Se você está on-line, confira o endereço e se ele está em execução.",
  "desktop.models.trouble_unreadable":
    "Não é possível ler models.json. Pode faltar uma vírgula, uma aspa ou um colchete.",
  "desktop.models.until_then": "Sem um modelo, as respostas são escritas de antemão",
  "desktop.my_computer.access_hint":
    "{name} · Se você desativar, os agentes na nuvem não poderão acessar este computador.",
  "desktop.my_computer.access_off": "Acesso desativado",
  "desktop.my_computer.access_title": "Permitir acesso a este computador",
  "desktop.my_computer.connecting": "A conectar",
  "desktop.my_computer.description":
    "Os agentes podem trabalhar neste computador em cada espaço ao qual você o conectar.",
  "desktop.my_computer.disabled": "Desativado",
  "desktop.my_computer.disconnected": "Não conectado",
  "desktop.my_computer.grant_all": "Tudo neste computador",
  "desktop.my_computer.grant_accounts": "Saber quais contas você conectou",
  "desktop.my_computer.grant_take_back": "Revogar",
  "desktop.my_computer.grants_title": "Permitido sem perguntar, por conversa",
  "desktop.my_computer.deeds_title": "Feito aqui com a sua permissão",
  "desktop.my_computer.files_stay":
    "O que os agentes receberam ou criaram aqui fica na pasta “Orvane” da sua pasta pessoal.",
  "desktop.notification.many": "{count} conversas têm mensagens novas",
  "desktop.notification.mentioned": "[Mencionou você] {preview}",
  "desktop.notification.moved":
    "Agora está em “{folder}”. Você tinha salvado onde o Orvane não guarda nada por muito tempo.",
  "desktop.notification.question": "Tem uma pergunta e espera a sua resposta.",
  "desktop.palette.agent_profile": "Perfil do agente: {name}",
  "desktop.palette.all_shortcuts": "Todos os atalhos",
  "desktop.palette.current": "Atual",
  "desktop.palette.group_commands": "Comandos",
  "desktop.palette.group_other": "Outros",
  "desktop.palette.group_recent": "Chats recentes",
  "desktop.palette.hit": "{name}, {number} de {count}",
  "desktop.palette.key_choose": "Escolher",
  "desktop.palette.key_new": "Criar",
  "desktop.palette.key_open": "Abrir",
  "desktop.palette.key_search": "Pesquisar mensagens",
  "desktop.palette.kind_direct": "Direto",
  "desktop.palette.members_words": "pessoas colegas equipe convidar",
  "desktop.palette.models_words": "modelos chave API IA servidor",
  "desktop.palette.new_placeholder": "Novo tópico com um agente, ou criar…",
  "desktop.palette.new_topic_with": "Novo tópico ({name})",
  "desktop.palette.no_results": "Nada se chama “{query}”",
  "desktop.palette.no_results_hint":
    "Só os nomes de chats, tópicos, páginas e comandos foram pesquisados.",
  "desktop.palette.placeholder": "Vá para um chat ou página, ou execute um comando…",
  "desktop.palette.preferences_words": "tema escuro claro aparência idioma",
  "desktop.palette.scheduled_words": "tarefas agendadas lembretes",
  "desktop.palette.search_messages_for": "Pesquisar “{query}” nas mensagens",
  "desktop.palette.settings_words": "perfil conta",
  "desktop.palette.title": "Paleta de comandos",
  "desktop.preview.back_to_thread": "Voltar ao tópico",
  "desktop.preview.close": "Fechar visualização",
  "desktop.preview.copied": "Copiado",
  "desktop.preview.copy_all": "Copiar tudo",
  "desktop.preview.copy_failed": "Não foi possível copiar",
  "desktop.preview.fallback_empty": "Este arquivo está vazio.",
  "desktop.preview.fallback_missing": "Este arquivo não está mais neste computador.",
  "desktop.preview.fallback_title": "Não é possível visualizar no Orvane",
  "desktop.preview.fallback_too_large":
    "Este arquivo é grande demais para visualizar no Orvane. Abra no aplicativo padrão ou salve uma cópia.",
  "desktop.preview.fallback_unsupported":
    "Este formato de arquivo não tem visualização. Abra no aplicativo padrão ou salve uma cópia.",
  "desktop.preview.fallback_no_3d":
    "Este computador não consegue desenhar em 3D aqui. Abra o modelo no aplicativo padrão ou salve uma cópia.",
  "desktop.preview.forward": "Encaminhar…",
  "desktop.preview.load_outside": "Carregar",
  "desktop.preview.more_actions": "Mais ações",
  "desktop.preview.newer": "Há uma versão mais recente.",
  "desktop.preview.open_default_app": "Abrir no aplicativo padrão",
  "desktop.preview.open_in_browser": "Abrir no navegador",
  "desktop.preview.outside":
    "Esta página usa arquivos da web. Se você os carregar, quem os guarda saberá que você a abriu.",
  "desktop.preview.refresh": "Atualizar",
  "desktop.preview.run": "Executar",
  "desktop.preview.save_as": "Guardar como…",
  "desktop.preview.show_newer": "Mostrar",
  "desktop.preview.source": "Código-fonte",
  "desktop.preview.unwrap_lines": "Desativar quebra de linha",
  "desktop.preview.view_rendered": "Ver resultado",
  "desktop.preview.view_source": "Ver código-fonte",
  "desktop.preview.wrap_lines": "Quebrar linhas",
  "desktop.quick_ask.answered": "{name} respondeu. Pressione Enter para ler.",
  "desktop.quick_ask.open": "Abrir",
  "desktop.quick_ask.placeholder":
    "Faça uma pergunta rápida a {name} (Enter para enviar, Esc para ocultar)…",
  "desktop.quick_ask.sent": "Enviado a {name}. Preparando uma resposta…",
  "desktop.quick_ask.shortcut_hint": "Mostrar ou ocultar de qualquer lugar: {shortcut}",
  "desktop.schedule.at": "{hour, plural, =1 {à {time}} other {às {time}}}",
  "desktop.schedule.daily": "Todos os dias {time}",
  "desktop.schedule.hourly": "A cada hora",
  "desktop.schedule.hours": "A cada {hours} horas",
  "desktop.schedule.minute": "A cada minuto",
  "desktop.schedule.minutes": "A cada {minutes} minutos",
  "desktop.schedule.missed": "Não foi executada: {when}",
  "desktop.schedule.month_end": "No último dia de cada mês {time}",
  "desktop.schedule.monthly":
    "{count, plural, =1 {No dia} other {Nos dias}} {day} de cada mês {time}",
  "desktop.schedule.weekdays": "De segunda a sexta {time}",
  "desktop.schedule.weekly": "A cada {day} {time}",
  "desktop.schedule.yearly": "Todos os anos em {date} {time}",
  "desktop.search.close": "Fechar busca",
  "desktop.search.hint": "Busca nas mensagens guardadas neste computador, mesmo sem conexão.",
  "desktop.search.hit": "{sender}: {snippet}",
  "desktop.search.more":
    "Só aparecem as primeiras {count} correspondências. Adicione uma palavra para restringir.",
  "desktop.search.no_results": "Nenhuma mensagem corresponde",
  "desktop.search.prompt": "Digite uma palavra ou frase para buscar.",
  "desktop.search.searching": "A pesquisar…",
  "desktop.settings.all_shortcuts": "Ver todos os atalhos de teclado",
  "desktop.settings.connectors_on_web":
    "Por enquanto, conecte as contas no Orvane na web; elas aparecem aqui depois de conectadas.",
  "desktop.settings.devices_unavailable":
    "Não é possível mostrar agora os dispositivos conectados. Depois de um dia, entre novamente para vê-los.",
  "desktop.settings.language_restart_hint":
    "Alguns textos do sistema, como os das janelas de arquivos, mudam na próxima vez que você abrir o Orvane.",
  "desktop.settings.language_system": "Sistema",
  "desktop.settings.other_shortcuts_hint":
    "Os outros atalhos do aplicativo não são alterados aqui. No macOS, altere-os pelo nome do item de menu em Ajustes do Sistema › Teclado › Atalhos de Teclado › Atalhos de Aplicativos.",
  "desktop.settings.quick_ask_change": "Alterar",
  "desktop.settings.quick_ask_conflict":
    "{keys} é usado por outro aplicativo e por isso não faz nada. Troque por outra combinação.",
  "desktop.settings.quick_ask_hint":
    "Abra a janela flutuante em qualquer aplicativo e faça uma pergunta rápida a um agente.",
  "desktop.settings.quick_ask_key": "Atalho do Quick Ask: clique e pressione uma nova combinação",
  "desktop.settings.quick_ask_recording": "Pressione uma nova combinação…",
  "desktop.settings.quick_ask_reserved":
    "{keys} é um atalho comum. Tente outra combinação ou pressione esc para manter {current}.",
  "desktop.settings.quick_ask_taken":
    "{keys} é usado por outro aplicativo. Tente outra combinação ou pressione esc para manter {current}.",
  "desktop.settings.quick_ask_toggle": "Ativar o atalho do Quick Ask",
  "desktop.settings.quick_ask_types_character":
    "{keys} impediria digitar esse caractere em todos os aplicativos. Tente outra combinação ou pressione esc para manter {current}.",
  "desktop.settings.quick_ask_unavailable":
    "Este ambiente não cede {keys} ao Orvane: outro app pode estar usando o atalho, ou o ambiente não oferece atalhos globais.",
  "desktop.settings.shortcuts": "Atalhos de teclado",
  "desktop.settings.theme_hint": "Vale só para este computador.",
  "desktop.setup.access_off":
    "O acesso a este computador está desativado, por isso os agentes não podem usá-lo.",
  "desktop.setup.allow_control": "Permitir o controle deste Mac",
  "desktop.setup.connect": "Conectar este Mac",
  "desktop.setup.connecting": "A conectar este Mac…",
  "desktop.setup.control_off": "Este Mac está conectado, mas o agente ainda não pode controlá-lo.",
  "desktop.setup.hint_computer":
    "É preciso usar os aplicativos e arquivos do seu Mac. Conecte este Mac a este espaço; ações não aprovadas pedirão sua confirmação antes.",
  "desktop.setup.hint_files":
    "É preciso usar os arquivos e programas do seu computador. Conecte-o a este espaço; ações não aprovadas pedirão sua confirmação antes.",
  "desktop.setup.host_unavailable": "O Orvane Host não está a responder neste Mac.",
  "desktop.setup.open_settings": "Abrir Ajustes do Sistema",
  "desktop.setup.permissions_missing": "Ainda falta permissão nos Ajustes do Sistema: {items}",
  "desktop.setup.reconnect": "Reconectar",
  "desktop.setup.this_mac": "este Mac",
  "desktop.shell.left_words":
    "Algo que você escreveu não chegou a ser enviado: você tinha perdido o acesso a essa conversa.",
  "desktop.shell.left_words_action": "Ver texto",
  "desktop.shell.left_words_hint":
    "Está só neste computador. Copie o que ainda for útil e depois exclua.",
  "desktop.shell.no_space":
    "Você não faz mais parte de nenhum espaço em {host}. Para voltar, abra um novo link de convite.",
  "desktop.shell.offline":
    "Você está sem conexão. Ainda pode ler as mensagens e os rascunhos guardados neste computador.",
  "desktop.shell.reauth_action": "Entrar novamente",
  "desktop.shell.reauth_message":
    "Sua sessão expirou. Entre novamente para continuar; as mensagens não enviadas são mantidas.",
  "desktop.shell.reauth_service":
    "Sua sessão em {host} expirou. Crie um link de acesso em Configurações → Segurança em outro computador seu ou peça a quem administra o serviço; as mensagens não enviadas são mantidas.",
  "desktop.shell.service_newer":
    "{host} usa uma versão mais nova do Orvane. Atualize este aplicativo para continuar.",
  "desktop.shell.service_older":
    "{host} usa uma versão mais antiga do Orvane, que precisa ser atualizada antes de continuar.",
  "desktop.shell.service_unclear":
    "{host} dá respostas sem sentido. O Orvane tenta de novo a cada meio minuto e guarda até lá o que você escrever.",
  "desktop.shell.service_untrusted":
    "O certificado de {host} expirou ou este computador não confia nele. Fale com quem administra o serviço. O Orvane tenta de novo a cada meio minuto e guarda até lá o que você escrever.",
  "desktop.shell.store_emptied":
    "Não foi possível ler nenhuma das suas mensagens no arquivo de dados. Sua conta, seus espaços e seus colegas continuam aqui. O arquivo foi guardado como {path}",
  "desktop.shell.store_repaired":
    "Parte dos seus dados estava danificada e foi reparada. Mensagens que faltam: {messages}. O arquivo danificado foi guardado como {path}",
  "desktop.shell.update_available":
    "Orvane {version} está disponível. Clique para ver as novidades.",
  "desktop.shell.update_downloading": "A baixar atualização… {percent}%",
  "desktop.shell.update_failed": "A atualização falhou. Clique para tentar de novo.",
  "desktop.shortcuts.back_forward": "Voltar / Avançar",
  "desktop.shortcuts.command_palette": "Salto rápido",
  "desktop.shortcuts.customize_hint":
    "Para mudar uma tecla: Ajustes do Sistema › Teclado › Atalhos de Teclado › Atalhos de Aplicativos, pelo nome do item de menu",
  "desktop.shortcuts.description":
    "Os atalhos do aplicativo também estão na barra de menus, e você pode buscá-los no menu Ajuda.",
  "desktop.shortcuts.enter_list": "Ir para as mensagens",
  "desktop.shortcuts.find_in_conversation": "Pesquisar na conversa",
  "desktop.shortcuts.group_common": "Essenciais",
  "desktop.shortcuts.group_composer": "Caixa de mensagem",
  "desktop.shortcuts.group_global": "A qualquer momento (mesmo com o aplicativo em segundo plano)",
  "desktop.shortcuts.group_message": "Com uma mensagem escolhida",
  "desktop.shortcuts.group_switch": "Alternar",
  "desktop.shortcuts.mention": "Escolher quem mencionar com @",
  "desktop.shortcuts.mention_skip": "Passar por uma menção",
  "desktop.shortcuts.message_back": "Voltar à caixa de mensagem",
  "desktop.shortcuts.message_copy": "Copiar a mensagem inteira",
  "desktop.shortcuts.message_enter": "Entrar na mensagem",
  "desktop.shortcuts.message_move": "Mensagem anterior / próxima",
  "desktop.shortcuts.message_quote": "Citar",
  "desktop.shortcuts.message_react": "Adicionar reação",
  "desktop.shortcuts.message_reply": "Responder",
  "desktop.shortcuts.message_thread": "Responder no tópico",
  "desktop.shortcuts.new": "Novo",
  "desktop.shortcuts.new_line": "Nova linha",
  "desktop.shortcuts.previous_next_conversation": "Conversa anterior / próxima",
  "desktop.shortcuts.quick_ask": "Mostrar ou ocultar o Quick Ask",
  "desktop.shortcuts.search_messages": "Pesquisar todas as mensagens",
  "desktop.shortcuts.send": "Enviar",
  "desktop.shortcuts.switch_space": "Trocar de espaço",
  "desktop.shortcuts.title": "Atalhos de teclado",
  "desktop.sign.continue_browser": "Entrar pelo navegador",
  "desktop.sign.copy_address": "Copiar endereço",
  "desktop.sign.signed_out_of":
    "Este computador foi desconectado de {host} a partir de outro. Para voltar, insira abaixo um link de acesso.",
  "desktop.sign.try_again": "Tentar novamente",
  "desktop.sign.waiting_body":
    "A página de login foi aberta lá, talvez atrás desta janela. Se não abriu, copie o endereço para qualquer navegador deste computador.",
  "desktop.sign.waiting_title": "Continue no navegador",
  "desktop.sign.signs_in": "Isto não é um convite: você entra como {email}.",
  "desktop.sign.whose_service":
    "Isto leva a {host}. Quem o administra pode ler o que você escrever lá.",
  "desktop.startup.changing_body": "Isso pode levar alguns minutos. Não feche o Orvane.",
  "desktop.startup.changing_title": "Preparando seus dados…",
  "desktop.startup.disk_full": "O disco está cheio. Libere espaço e abra o Orvane de novo.",
  "desktop.startup.failed_body":
    "Alguns componentes do aplicativo não foram carregados. Reinstale o Orvane.",
  "desktop.startup.failed_title": "O Orvane não pode iniciar",
  "desktop.startup.in_use": "O Orvane já está usando esta pasta: {path}",
  "desktop.startup.newer_data":
    "Seus dados foram usados por uma versão mais nova do Orvane. Atualize o Orvane para abri-los.",
  "desktop.startup.no_browser": "O Chromium não iniciou. Ele diz: {reason}",
  "desktop.startup.not_writable":
    "O Orvane não consegue gravar em {path}. Obtenha acesso a esta pasta e abra o Orvane de novo.",
  "desktop.startup.repairing_body":
    "Seus dados estavam danificados e o Orvane está recuperando tudo o que ainda pode ser lido. Isso pode levar alguns minutos. Não o feche.",
  "desktop.startup.repairing_title": "Reparando seus dados…",
  "desktop.startup.stopped_body":
    "Um erro o interrompeu duas vezes seguidas. O que você escreveu foi mantido. Abra o Orvane de novo.",
  "desktop.startup.stopped_title": "O Orvane precisou fechar",
  "desktop.state.done_hint": "Nenhuma atividade não lida nem aprovação pendente.",
  "desktop.state.done_title": "Tudo em dia",
  "desktop.state.empty_hint":
    "Escolha um agente ou comece uma conversa de grupo para trabalhar em conjunto.",
  "desktop.state.empty_title": "Ainda não há mensagens",
  "desktop.state.failed_hint":
    "Tente mais tarde. O que já está guardado neste computador não é afetado.",
  "desktop.state.failed_title": "Algo deu errado ao carregar",
  "desktop.state.gone_hint": "A conversa, o agente ou o link pode ter sido arquivado ou removido.",
  "desktop.state.gone_title": "Este conteúdo não existe mais ou você não tem acesso",
  "desktop.state.no_results_hint":
    "Só são buscadas as conversas e mensagens guardadas neste computador. Tente outra palavra.",
  "desktop.state.no_results_title": "Nenhuma correspondência",
  "desktop.state.offline_hint": "Verifique a conexão de rede e tente de novo.",
  "desktop.state.offline_title": "Não foi possível conectar à rede",
  "desktop.tray.computer_settings": "Ajustes de computadores locais…",
  "desktop.tray.open": "Abrir o Orvane",
  "desktop.tray.space_status": "{workspace}: {state}",
  "desktop.tray.state_connecting": "A conectar…",
  "desktop.tray.state_error": "Não foi possível conectar",
  "desktop.tray.state_linked": "Conectado",
  "desktop.turn_error.agent_gone":
    "Este agente já não está aqui, por isso a resposta foi interrompida.",
  "desktop.turn_error.asker_gone":
    "Quem pediu isto já não participa aqui, por isso a resposta foi interrompida.",
  "desktop.turn_error.computer_gone":
    "O computador em que ele trabalhava foi desconectado. Escolha um no perfil dele.",
  "desktop.turn_error.maybe_done":
    "Isto foi interrompido a meio e pode ter sido feito. Verifique antes de tentar de novo.",
  "desktop.turn_error.model_cut_short":
    "A resposta ficou longa demais e foi cortada. Peça o resto, e ela continua daqui.",
  "desktop.turn_error.model_endless":
    "A resposta não chegou ao fim. Peça menos de uma vez ou escolha outro modelo no perfil deste agente.",
  "desktop.turn_error.model_failed":
    "O servidor do modelo falhou antes de terminar a resposta. Tente de novo ou escolha outro modelo no perfil deste agente.",
  "desktop.turn_error.model_key_refused":
    "O servidor do modelo não aceita a chave. Quem o conectou pode fazer isso de novo com outra.",
  "desktop.turn_error.model_missing":
    "O modelo deste agente não existe mais. Escolha outro no perfil dele.",
  "desktop.turn_error.model_offline":
    "Não há rede, e por isso o modelo está fora de alcance. Tente de novo quando houver.",
  "desktop.turn_error.model_refused":
    "O servidor do modelo recusou esta pergunta. Pergunte de outra forma ou escolha outro modelo no perfil deste agente.",
  "desktop.turn_error.model_resting":
    "O limite do modelo se esgotou por enquanto. Pode levar horas até ele responder de novo.",
  "desktop.turn_error.model_silent":
    "O modelo ficou em silêncio, por isso a resposta foi interrompida.",
  "desktop.turn_error.model_unreachable":
    "O modelo não responde. Talvez você esteja off-line, ou o programa ou servidor dele não esteja em execução.",
  "desktop.turn_error.model_used_up":
    "O serviço do modelo está sem saldo. Recarregue lá ou conecte um modelo com outra chave.",
  "desktop.turn_error.unanswered": "Não foi feito: ninguém confirmou isto.",
  "desktop.turn_error.unsaid":
    "O que ele fez está feito. Depois foi interrompido, por isso faltam as palavras finais.",
  "desktop.ui.resize_hint": "Arraste para redimensionar. Clique duas vezes para redefinir.",
  "desktop.ui.select_placeholder": "Escolher…",
  "desktop.unsaved.body": "Ainda não foi guardado.",
  "desktop.unsaved.discard": "Descartar",
  "desktop.unsaved.keep": "Continuar escrevendo",
  "desktop.unsaved.title": "Descartar o que você escreveu?",
  "desktop.update.all_changelog": "Histórico de mudanças completo",
  "desktop.update.card_fallback": "Baixada e pronta. Veja as novidades antes de reiniciar.",
  "desktop.update.card_title": "O Orvane {version} está pronto",
  "desktop.update.default_note": "Inclui melhorias de desempenho e correções de erros.",
  "desktop.update.download_in_background": "Baixar em segundo plano",
  "desktop.update.downloading_hint":
    "Você pode fechar esta janela e continuar trabalhando. Avisaremos quando estiver pronta.",
  "desktop.update.feed_expired":
    "Há muito tempo o Orvane não recebe informações válidas sobre atualizações, e versões novas podem estar retidas. Verifique a data deste computador ou baixe a versão mais recente do fabricante.",
  "desktop.update.later": "Mais tarde",
  "desktop.update.no_feed":
    "Esta cópia não procura atualizações sozinha. Baixe as versões novas de onde você a obteve.",
  "desktop.update.overlay_body":
    "Verificando a assinatura do aplicativo e substituindo arquivos. Isso costuma levar de 20 a 50 segundos, e o Orvane abrirá sozinho; não o abra manualmente.",
  "desktop.update.overlay_close": "Ocultar",
  "desktop.update.overlay_stalled_body":
    "A instalação terminou ou não conseguiu reabrir sozinha. Clique abaixo para abrir o Orvane.",
  "desktop.update.overlay_title": "A atualizar para o Orvane {version}",
  "desktop.update.ready_hint":
    "Pronta para instalar. Suas conversas, seus rascunhos e o computador conectado são mantidos.",
  "desktop.update.restart_later": "Reiniciar mais tarde",
  "desktop.update.restart_now": "Reiniciar e atualizar",
  "desktop.update.stale_hint":
    "Esta atualização está pronta há alguns dias. Reinicie quando for conveniente, ou ela será instalada automaticamente na próxima vez que você encerrar o Orvane por completo.",
  "desktop.update.update_now": "Atualizar agora",
  "desktop.update.whats_new": "Novidades",
  "desktop.voice.listening": "A ouvir…",
  "desktop.voice.no_microphone": "Nenhum microfone encontrado. Conecte um ou continue a escrever.",
  "desktop.voice.open_settings": "Abrir Ajustes do Sistema",
  "desktop.voice.permission_denied":
    "O acesso ao microfone foi negado. Permita-o nos Ajustes do Sistema ou continue digitando.",
  "desktop.voice.try_again": "Tentar novamente",
  "desktop.workspace.delete_body":
    "Tudo o que pessoas e agentes escreveram aqui é excluído, junto com os agentes, a memória deles e as tarefas agendadas, para todos os membros, não só para você. Não é possível desfazer.",
};
