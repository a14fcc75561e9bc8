// A mention in a rendered message: its card opens where one is known, otherwise
// the mention leads to the profile.

import { type ReactElement, type ReactNode, useContext } from "react";
import { MentionLink } from "./mention-link.tsx";
import { AgentPopover } from "./people/agent-card.tsx";
import { PersonPopover } from "./people/person-card.tsx";
import { MessageProseContext } from "./prose-context.ts";

interface EntitySpanProps {
  readonly "data-entity"?: unknown;
  readonly children?: ReactNode;
}

export function EntitySpan({ "data-entity": entity, children }: EntitySpanProps) {
  const context = useContext(MessageProseContext);
  const { currentWorkspaceId, onNavigateLink, personProfile, agentProfile } = context;
  // A missing attribute becomes NaN, which equals no index, so the words are then shown without a
  // link.
  const range = context.entities?.find(({ index }) => index === Number(entity));
  if (!range) return children;

  const { kind, id, name } = range.data;
  // A function, because the link must know whether a card wraps it as its trigger, and that is
  // decided only below.
  const link = (popoverTrigger: boolean): ReactElement => (
    <MentionLink
      kind={kind}
      id={id}
      entityIndex={range.index}
      pill={range.pill}
      currentWorkspaceId={currentWorkspaceId}
      onNavigateLink={onNavigateLink}
      popoverTrigger={popoverTrigger}
    >
      {children}
    </MentionLink>
  );
  // Without an id or the actions for a profile, a person falls through to the plain link: the
  // agent is null for every kind but "agent".
  if (kind === "user" && id && personProfile)
    return <PersonPopover userId={id} name={name} actions={personProfile} trigger={link(true)} />;
  // An agent that the lookup doesn't find also ends as a plain link.
  const agent = kind === "agent" ? agentProfile?.lookupAgent(id, name) : null;
  if (!agent) return link(false);
  return (
    <AgentPopover
      agent={agent}
      onMessageAgent={agentProfile?.onMessageAgent}
      onOpenAgentProfile={agentProfile?.onOpenAgentProfile}
      trigger={link(true)}
    />
  );
}
