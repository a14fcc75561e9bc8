// Functions of loans, savings and what things are worth later. Money that is paid is negative,
// and money that comes in is positive. A year of interest may have several rates of its own.

import {
  type Call,
  flat,
  numbersIn,
  single,
  withNumbers,
  withResults,
  withSheet,
} from "./calls.ts";
import { exact } from "./totals.ts";
import { cellError, Failed, numberFrom, type Result, type Value } from "./values.ts";

const noNumber = cellError("#NUM!");

/**
 * The amounts of a loan balance: value * (1 + rate) ** count + payment * grown + rest = 0. The
 * helpers below each solve this for one member, the one their parameter type omits, so a change to
 * one must be matched in the others.
 */
interface Loan {
  /** The interest of one period. */
  readonly rate: number;
  readonly count: number;
  readonly payment: number;
  /** What it is worth today. */
  readonly value: number;
  /** What is left at the end. */
  readonly rest: number;
  /** Payments are due when a period begins. */
  readonly isEarly: boolean;
}

/** What a payment in each period comes to in the end. */
function grown({ rate, count, isEarly }: Pick<Loan, "rate" | "count" | "isEarly">): number {
  // The formula below would be 0 / 0 here; without interest, payments of 1 just add up to their
  // count.
  if (rate === 0) return count;
  // This is ((1 + rate) ** count - 1) / rate, written so that tiny rates keep their digits. A rate
  // of 0.1 over 2 periods gives 0.21 / 0.1 = 2.1, and 2.31 if payments are early.
  return (Math.expm1(count * Math.log1p(rate)) / rate) * (isEarly ? 1 + rate : 1);
}

/**
 * A loan of 1000 over 2 periods at 0.1 grows to 1210, and -1210 / 2.1 is a payment of about
 * -576.19.
 */
const paymentOf = (loan: Omit<Loan, "payment">): number =>
  -(loan.value * (1 + loan.rate) ** loan.count + loan.rest) / grown(loan);

/**
 * With a count of 0 nothing has grown, and the result is the value with its sign turned.
 * interestOf relies on this for the first period.
 */
const restOf = (loan: Omit<Loan, "rest">): number =>
  -(loan.value * (1 + loan.rate) ** loan.count + loan.payment * grown(loan));

const worthNow = (loan: Omit<Loan, "value">): number =>
  -(loan.rest + loan.payment * grown(loan)) / (1 + loan.rate) ** loan.count;

/**
 * The balance solved for count by logarithms. A payment that doesn't cover the interest, such as
 * -50 for 1000 at 0.1, makes due -500 and the quotient -1, whose logarithm is NaN; NPER then shows
 * #NUM!.
 */
function countOf({ rate, payment, value, rest, isEarly }: Omit<Loan, "count">): number {
  if (rate === 0) return -(value + rest) / payment;
  const due = (payment * (isEarly ? 1 + rate : 1)) / rate;
  return Math.log((due - rest) / (due + value)) / Math.log1p(rate);
}

/** The interest within the payment of a period, which counts from 1. */
function interestOf(loan: Omit<Loan, "payment">, period: number): number {
  const payment = paymentOf(loan);
  // An early first payment is made before any interest has come up.
  if (loan.isEarly && period === 1) return 0;
  // The balance after the periods before this one. For 1000 at 0.1 it is -1000 in period 1 and
  // about -523.81 in period 2, so the interest is -100 and then about -52.38.
  const before = restOf({ ...loan, payment, count: period - 1 });
  // With early payments the balance already contains a period of growth since the last payment,
  // which is taken out before the interest is reckoned.
  return (loan.isEarly ? before / (1 + loan.rate) : before) * loan.rate;
}

/**
 * Divisions by zero, overflow and logarithms of negative numbers are not checked one by one in the
 * helpers; they end here as #NUM!.
 */
const finite = (number: number): Value => (Number.isFinite(number) ? number : noNumber);

/**
 * Periods count from 1 and may lie anywhere below count + 1, so period 3 still belongs to a count
 * of 2.5.
 */
const withPeriod = (compute: (loan: Omit<Loan, "payment">, period: number) => number): Call =>
  withNumbers((rate = 0, period = 1, count = 0, value = 0, rest = 0, early = 0) =>
    period < 1 || period >= count + 1
      ? noNumber
      : finite(compute({ rate, count, value, rest, isEarly: early !== 0 }, period)),
  );

/** The sum over several periods, of which the first and the last are named. */
const overPeriods = (compute: (loan: Omit<Loan, "payment">, period: number) => number): Call =>
  withSheet((sheet) =>
    withNumbers((rate = 0, count = 0, value = 0, from = 1, to = 1, early = 0) => {
      if (rate <= 0 || count <= 0 || value <= 0 || from < 1 || to < from || to > count)
        return noNumber;
      // The limit comes before the loop, whose length the formula decides.
      if (to - from > MOST_PERIODS) return noNumber;
      // The work is announced before it is done, one unit for each step from the first period to
      // the last.
      sheet.spend(to - from);
      const loan = { rate, count, value, rest: 0, isEarly: early !== 0 };
      let total = 0;
      // A first period of 1.5 begins the sum at 2, and a last one of 3.5 ends it at 3.
      for (let period = Math.ceil(from); period <= to; period += 1) total += compute(loan, period);
      return finite(total);
    }),
  );

/** Nobody pays, or writes off, for longer. */
const MOST_PERIODS = 10_000;

/**
 * IRR and XIRR also multiply their payments by this when they announce their work, so a higher
 * limit makes them cost more.
 */
const MOST_STEPS = 60;
const MOST_HALVINGS = 200;
const EXACT_ENOUGH = 1e-12;

/**
 * The rate at which a balance comes to nothing. Steps along its slope lead there from a good
 * guess; where they don't, a change of its sign is looked for.
 */
function rateOf(balance: (rate: number) => number, guess: number): Value {
  let rate = guess;
  for (let step = 0; step < MOST_STEPS; step += 1) {
    // The slope is measured from both sides of the rate. The width grows with large rates, so that
    // it isn't lost in their last digits.
    const width = Math.max(1e-7, Math.abs(rate) * 1e-7);
    const [here, slope] = [
      balance(rate),
      (balance(rate + width) - balance(rate - width)) / 2 / width,
    ];
    // Newton's step: to where the straight line along the slope meets zero.
    const next = rate - here / slope;
    // A flat slope makes this infinite or NaN, and at -1 the discounting would divide by zero.
    // Both lead on to the search below, as does running out of steps.
    if (!Number.isFinite(next) || next <= -1) break;
    // The tolerance is relative for rates above 1 and absolute below. A result this close to zero
    // is returned as plain 0.
    if (Math.abs(next - rate) < EXACT_ENOUGH * Math.max(1, Math.abs(next)))
      return Math.abs(next) < EXACT_ENOUGH ? 0 : next;
    rate = next;
  }
  const places = [-0.99, -0.9, -0.5, -0.2, -0.05, 0, 0.05, 0.2, 0.5, 1, 2, 5, 10, 100, 1000];
  // The first pair of neighbours with different signs wins, so the lowest such stretch is taken if
  // there are several. A place where the balance is exactly 0 counts too, and NaN doesn't.
  const start = places.findIndex(
    (place, at) => at > 0 && balance(place) * balance(places[at - 1]!) <= 0,
  );
  if (start < 0) return noNumber;
  let [low, high] = [places[start - 1]!, places[start]!];
  // Whether the balance rises or falls between the ends tells on which side of the middle the zero
  // lies.
  const isRising = balance(low) < balance(high);
  for (let halving = 0; halving < MOST_HALVINGS && high - low > EXACT_ENOUGH; halving += 1) {
    const middle = (low + high) / 2;
    // Low moves up as long as the middle has the same sign as the lower end, which keeps the zero
    // between the two.
    if (balance(middle) < 0 === isRising) low = middle;
    else high = middle;
  }
  return (low + high) / 2;
}

/** What payments at the ends of periods are worth when the first of them begins. */
const worth = (rate: number, payments: readonly number[]): number =>
  payments.reduceRight((later, payment) => (later + payment) / (1 + rate), 0);

/** There is no rate for those who only pay, or only get. */
const hasBothSigns = (payments: readonly number[]) =>
  payments.some((payment) => payment > 0) && payments.some((payment) => payment < 0);

/**
 * A guess that is left out or empty is 0.1, the same as the default in RATE.
 */
const guessFrom = (guess: Result | undefined) =>
  guess === undefined || guess === null ? 0.1 : numberFrom(single(guess));

/**
 * Both lists run side by side: the payment at an index belongs to the years at that index.
 */
interface DatedPayments {
  readonly payments: readonly number[];
  /** Since the first of them. */
  readonly years: readonly number[];
}

function datedPayments(payments: Result, days: Result): DatedPayments {
  const amounts = flat(payments).map(numberFrom);
  // The time of day is dropped, so payments of one day are equally old.
  const dates = flat(days).map((day) => Math.floor(numberFrom(day)));
  const [first = 0] = dates;
  // Later dates may come in any order, but none may lie before the first one, from which all years
  // count.
  if (amounts.length !== dates.length || dates.some((day) => day < first))
    throw new Failed(noNumber);
  // A year is 365 days throughout, so 366 days are a little more than 1.
  return { payments: amounts, years: dates.map((day) => (day - first) / 365) };
}

/**
 * The first payment has 0 years and counts in full, whereas worth also discounts its first payment
 * by one period.
 */
const datedWorth = ({ payments, years }: DatedPayments, rate: number): number =>
  payments.reduce((total, payment, at) => total + payment / (1 + rate) ** years[at]!, 0);

/** What is lost in a period, where each loses the same share of what the last one left. */
function lostByShare(cost: number, rest: number, life: number, period: number, months: number) {
  // The share is kept to three decimals: 1000000 falling to 100000 in 6 years gives 0.319.
  const share = Math.round((1 - (rest / cost) ** (1 / life)) * 1000) / 1000;
  let [lost, last] = [0, 0];
  for (let at = 1; at <= period; at += 1) {
    // The first year counts its months, and the year after the end of life gets the months that
    // the first one lacked. With 7 months, the first takes 7/12 and the last 5/12.
    const part = at === 1 ? months / 12 : at > life ? (12 - months) / 12 : 1;
    // Each year depends on all that was lost before, so the years are gone through in order.
    last = (cost - lost) * share * part;
    lost += last;
  }
  return last;
}

/** The same with a share that is given. Nothing is worth less in the end than what is left of it. */
function lostTwiceAsFast(cost: number, rest: number, life: number, period: number, factor: number) {
  // With a life of 1 and a factor of 2, the share would be 2; no more than everything can be lost.
  const share = Math.min(1, factor / life);
  const before = cost * (1 - share) ** (period - 1);
  // For 2400, a rest of 300, 10 years and a factor of 2, year 10 begins at about 322.12. A fifth
  // of it would be 64.42, but 22.12 is all that may still go. Once the rest is reached, nothing is
  // lost.
  return Math.max(0, Math.min(before * share, before - rest));
}

export const moneyFunctions: Readonly<Record<string, Call>> = {
  PMT: withNumbers((rate = 0, count = 0, value = 0, rest = 0, early = 0) =>
    finite(paymentOf({ rate, count, value, rest, isEarly: early !== 0 })),
  ),
  IPMT: withPeriod(interestOf),
  PPMT: withPeriod((loan, period) => paymentOf(loan) - interestOf(loan, period)),
  CUMIPMT: overPeriods(interestOf),
  CUMPRINC: overPeriods((loan, period) => paymentOf(loan) - interestOf(loan, period)),
  PV: withNumbers((rate = 0, count = 0, payment = 0, rest = 0, early = 0) =>
    finite(worthNow({ rate, count, payment, rest, isEarly: early !== 0 })),
  ),
  FV: withNumbers((rate = 0, count = 0, payment = 0, value = 0, early = 0) =>
    finite(restOf({ rate, count, payment, value, isEarly: early !== 0 })),
  ),
  NPER: withNumbers((rate = 0, payment = 0, value = 0, rest = 0, early = 0) =>
    finite(countOf({ rate, payment, value, rest, isEarly: early !== 0 })),
  ),
  RATE: withNumbers((count = 0, payment = 0, value = 0, rest = 0, early = 0, guess = 0.1) => {
    if (count <= 0) return noNumber;
    const loan = { count, payment, value, isEarly: early !== 0 };
    // The balance is zero at the rate for which the loan ends with exactly the rest that is asked
    // for.
    return rateOf((rate) => rest - restOf({ ...loan, rate }), guess);
  }),

  NPV: withResults((rate = null, ...payments) =>
    finite(worth(numberFrom(single(rate)), numbersIn(payments))),
  ),
  IRR: withSheet((sheet) =>
    withResults((range = null, guess) => {
      const payments = numbersIn([range]);
      // Payments of one sign can't cancel out at any rate, so no search is begun.
      if (!hasBothSigns(payments)) return noNumber;
      sheet.spend(payments.length * MOST_STEPS);
      return rateOf((rate) => worth(rate, payments), guessFrom(guess));
    }),
  ),
  MIRR: withResults((range = null, cost = null, gain = null) => {
    const payments = numbersIn([range]);
    // Without both signs, either the income or the spending would be 0.
    if (!hasBothSigns(payments)) return cellError("#DIV/0!");
    const [paid, earned] = [numberFrom(single(cost)), numberFrom(single(gain))];
    const income = worth(
      earned,
      payments.map((payment) => Math.max(0, payment)),
    );
    const spent = worth(
      paid,
      payments.map((payment) => Math.min(0, payment)),
    );
    const last = payments.length - 1;
    // The income is carried to the last period and the spending to the first. Since worth
    // discounts one period too many for this, 1 + earned and 1 + paid make up for it. At rates of
    // 0, payments of -100, 0 and 121 give 1.21 ** (1 / 2) - 1 = 0.1.
    return (
      ((-income * (1 + earned) ** last * (1 + earned)) / (spent * (1 + paid))) ** (1 / last) - 1
    );
  }),
  XNPV: withResults((rate = null, payments = null, days = null) =>
    finite(datedWorth(datedPayments(payments, days), numberFrom(single(rate)))),
  ),
  XIRR: withSheet((sheet) =>
    withResults((payments = null, days = null, guess) => {
      const dated = datedPayments(payments, days);
      if (!hasBothSigns(dated.payments)) return noNumber;
      sheet.spend(dated.years.length * MOST_STEPS);
      return rateOf((rate) => datedWorth(dated, rate), guessFrom(guess));
    }),
  ),

  EFFECT: withNumbers((rate = 0, times = 1) => {
    const count = Math.trunc(times);
    // A rate of 0.1 paid twice a year gives 1.05 ** 2 - 1 = 0.1025.
    return rate <= 0 || count < 1 ? noNumber : exact((1 + rate / count) ** count - 1);
  }),
  NOMINAL: withNumbers((rate = 0, times = 1) => {
    const count = Math.trunc(times);
    // The reverse of EFFECT: 0.1025 with 2 payments leads back to 0.1.
    return rate <= 0 || count < 1 ? noNumber : exact(((1 + rate) ** (1 / count) - 1) * count);
  }),
  RRI: withNumbers((count = 0, value = 0, later = 0) =>
    count <= 0 || value === 0 ? noNumber : finite((later / value) ** (1 / count) - 1),
  ),
  PDURATION: withNumbers((rate = 0, value = 0, later = 0) =>
    rate <= 0 || value <= 0 || later <= 0
      ? noNumber
      : (Math.log(later) - Math.log(value)) / Math.log1p(rate),
  ),

  SLN: withNumbers((cost = 0, rest = 0, life = 0) =>
    life === 0 ? cellError("#DIV/0!") : (cost - rest) / life,
  ),
  SYD: withNumbers((cost = 0, rest = 0, life = 0, period = 0) =>
    life <= 0 || period < 1 || period > life
      ? noNumber
      : ((cost - rest) * (life - period + 1) * 2) / (life * (life + 1)),
  ),
  DB: withNumbers((cost = 0, rest = 0, life = 0, period = 0, months = 12) => {
    // One period more than the life is allowed, for the months that a shortened first year leaves
    // over.
    const isPossible = cost >= 0 && rest >= 0 && life > 0 && period >= 1 && period <= life + 1;
    if (!isPossible || period > MOST_PERIODS || months < 1 || months > 12) return noNumber;
    // A cost of 0 would make the share divide by zero.
    return cost === 0 ? 0 : lostByShare(cost, rest, life, Math.trunc(period), Math.trunc(months));
  }),
  DDB: withNumbers((cost = 0, rest = 0, life = 0, period = 0, factor = 2) => {
    // Since the period is at least 1 and at most the life, the life can't be 0 when the factor is
    // divided by it.
    const isPossible = cost >= 0 && rest >= 0 && factor > 0 && period >= 1 && period <= life;
    return isPossible ? lostTwiceAsFast(cost, rest, life, period, factor) : noNumber;
  }),
};
