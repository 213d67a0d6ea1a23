#pragma once

#include <memory>

// The fall-off of a generated mark: its coverage at a distance from the centre, 0 there and 1 at the edge.
class MaskProfile {
public:
    virtual ~MaskProfile() = default;
    virtual std::unique_ptr<MaskProfile> clone() const = 0;

    virtual float evaluate(double distance) const = 0;  // 0 from the edge on
    virtual void setPressure(float) {}                  // changes what its owner has tied to the pressure
    // The parameter of a curve that is pulled to a point at this distance.
    virtual double parameterFor(double distance) const = 0;

    double parameter;  // as set up
    double current;    // in force
    float peak = 1;    // coverage at the centre
    bool pressureSetsParameter = false, pressureSetsPeak = false;

protected:
    explicit MaskProfile(double p) : parameter(p), current(p) {}
    MaskProfile(const MaskProfile&) = default;
};

// A raised cosine to the power of the parameter: from 1, plainly soft, to 0, a flat disc.
class SoftMaskProfile final : public MaskProfile {
public:
    explicit SoftMaskProfile(double exponent) : MaskProfile(exponent) {}
    std::unique_ptr<MaskProfile> clone() const override { return std::make_unique<SoftMaskProfile>(*this); }
    float evaluate(double distance) const override;
    void setPressure(float pressure) override;
    double parameterFor(double distance) const override;
};

// The same bell turned upside down: the nearer to 0, the more it draws in to the centre.
class NegInvSoftMaskProfile final : public MaskProfile {
public:
    explicit NegInvSoftMaskProfile(double exponent) : MaskProfile(exponent) {}
    std::unique_ptr<MaskProfile> clone() const override {
        return std::make_unique<NegInvSoftMaskProfile>(*this);
    }
    float evaluate(double distance) const override;
    void setPressure(float pressure) override;
    double parameterFor(double distance) const override;
};

// Flat out to the parameter, then straight down to the edge.
class PlateauMaskProfile final : public MaskProfile {
public:
    explicit PlateauMaskProfile(double edge) : MaskProfile(edge) {}
    std::unique_ptr<MaskProfile> clone() const override {
        return std::make_unique<PlateauMaskProfile>(*this);
    }
    float evaluate(double distance) const override;
    void setPressure(float pressure) override;
    double parameterFor(double distance) const override;
};
