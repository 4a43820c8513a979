// Whether a view is being updated, and whether it is up to date, as far as anybody has found out.
#pragma once

class UpdateStatus {
 public:
  // ---- The bracket around an update
  void Begin() {
    End();
    isUpdating_ = true;
    ForgetAnswer();  // the model may have changed since somebody asked
  }
  void End() {
    isUpdating_ = hasFailed_ = false;
    builds_ = 0;
  }
  bool IsUpdating() const { return isUpdating_; }
  // The builds within the bracket; a second one is the caller's mistake.
  int CountBuild() { return ++builds_; }
  // Until the bracket ends the view counts as up to date: else whoever asks again would compute a failing
  // view without end.
  void Fail() { hasFailed_ = true; }
  // While the result is finished, its display counts as up to date.
  void SetPostProcessing(bool on) { isPostProcessing_ = on; }
  bool IsPostProcessing() const { return isPostProcessing_; }
  // A light update marks the view as updated, and computes nothing.
  void SetLight(bool on) { isLight_ = on; }
  bool IsLight() const { return isLight_; }

  // ---- The answer
  enum Answer { kUnknown = -1, kOutOfDate = 0, kUpToDate = 1 };
  // It is found out once, and kept until something may have changed it. A new style is noticed each time.
  template <class FindOut, class GetStyleStamp>
  bool IsUpToDate(FindOut findOut, GetStyleStamp getStyleStamp) {
    if (hasFailed_) return true;
    if (answer_ == kUpToDate) return getStyleStamp() == styleStamp_;
    if (answer_ != kUnknown) return false;
    answer_ = findOut() ? kUpToDate : kOutOfDate;
    styleStamp_ = getStyleStamp();
    return answer_ == kUpToDate;
  }
  void SetAnswer(int answer) { answer_ = answer; }
  void ForgetAnswer() { answer_ = kUnknown; }

 private:
  bool isUpdating_ = false, hasFailed_ = false, isPostProcessing_ = false, isLight_ = false;
  int builds_ = 0;
  int answer_ = kUnknown, styleStamp_ = -1;
};
